import { memo, useId } from 'react';
import { View, type TextInputProps } from 'react-native';
import { type AskControl, type AskDialogQuestion, optionValue } from '../../../features/control-plane/prompts/model/ask/ask-dialog';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Icon } from '../../ui/Icon';
import { Pressable } from '../../ui/Pressable';
import { Text } from '../../ui/Text';
import { TextField } from '../../ui/TextField';
import { type AskEntry, entryError, entryWithOption, entryWithText, hasOptions, hasOther } from '../ask-entries';
import { OptionRow } from '../OptionRow';
import { dialogTexts as texts } from '../texts';

/** Where a field can be found again: its input, or all of it when there is none. */
export type FieldPlace = Pick<View, 'focus' | 'measureLayout'>;

interface AskFieldProps {
  /** Its place in the form. */
  readonly at: number;
  readonly question: AskDialogQuestion;
  readonly entry: AskEntry;
  readonly showPrompt: boolean;
  readonly showGroup: boolean;
  /** The form was sent with faults in it: now it shows them all. */
  readonly refused: boolean;
  /** Whether the list of a select can be seen. */
  readonly open: boolean;
  readonly onPlace: (at: number, place: FieldPlace | null) => void;
  /** Opens the list of one field, or none. */
  readonly onOpen: (at: number | null) => void;
  readonly onChange: (at: number, make: (entry: AskEntry) => AskEntry) => void;
}

const inputModes: Partial<Record<AskControl, TextInputProps['inputMode']>> = { email: 'email', url: 'url', number: 'decimal' };

/** One field of a form, with its own check below it. */
export const AskField = memo(function AskField({ at, question, entry, showPrompt, showGroup, refused, open, ...on }: AskFieldProps) {
  const styles = useStyles();
  const fault = useId();
  const { control, question: prompt, group, multi, required, options, placeholder, maxLength } = question;
  if (control === 'hidden') return null;
  const several = multi === true;
  const choices = hasOptions(question);
  const folds = control === 'select' && !several;
  const isTouched = entry.text !== '' || entry.chosen.length > 0;
  const error = refused || isTouched ? entryError(question, entry) : undefined;
  // The focus goes to the first fault: there one hears what it is.
  const described = error === undefined ? {} : { 'aria-describedby': fault };
  const write = (text: string) => {
    on.onChange(at, (now) => entryWithText(question, now, text));
  };
  const ref = (place: FieldPlace | null) => {
    on.onPlace(at, place);
  };
  return (
    <View
      {...(choices ? { ref, tabIndex: -1, role: several ? 'group' : 'radiogroup', 'aria-label': prompt, ...described } : {})}
      style={styles.field}
    >
      {showGroup && (
        <Text variant="reading" role="heading" style={styles.group}>
          {group}
        </Text>
      )}
      {showPrompt && (
        <Text variant="label">
          {prompt}
          {required === true && ' *'}
        </Text>
      )}
      {several && (
        <Text variant="caption" tone="faint">
          {texts.severalPossible}
        </Text>
      )}
      {folds && (
        <SelectBox
          question={question}
          chosen={entry.chosen[0]}
          open={open}
          onPress={() => {
            on.onOpen(open ? null : at);
          }}
        />
      )}
      {choices &&
        (!folds || open) &&
        options.map((option) => {
          const value = optionValue(option);
          return (
            <OptionRow
              key={value}
              label={option.label}
              description={option.description}
              several={several}
              chosen={entry.chosen.includes(value)}
              disabled={option.disabled === true}
              onPress={() => {
                on.onChange(at, (now) => entryWithOption(question, now, value));
                if (folds) on.onOpen(null);
              }}
            />
          );
        })}
      {choices && hasOther(question) && (
        <TextField compact aria-label={texts.otherTo(prompt)} placeholder={texts.other} value={entry.text} onChangeText={write} />
      )}
      {!choices && (
        <TextField
          compact
          inputRef={ref}
          {...described}
          aria-label={prompt}
          placeholder={placeholder ?? (control === 'date' ? texts.datePattern : '')}
          inputMode={(control && inputModes[control]) ?? 'text'}
          multiline={control === 'textarea'}
          numberOfLines={control === 'textarea' ? 4 : 1}
          maxLength={maxLength}
          value={entry.text}
          onChangeText={write}
        />
      )}
      {error !== undefined && (
        <Text id={fault} variant="caption" tone="danger" aria-live="polite">
          {error}
        </Text>
      )}
    </View>
  );
});

interface SelectBoxProps extends Pick<AskFieldProps, 'question' | 'open'> {
  readonly onPress: () => void;
  readonly chosen: string | undefined;
}

function SelectBox({ question, chosen, open, onPress }: SelectBoxProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  const label = question.options.find((option) => optionValue(option) === chosen)?.label;
  const shown = label ?? question.placeholder ?? texts.choose;
  return (
    <Pressable
      role="button"
      aria-label={`${question.question} ${shown}`}
      aria-expanded={open}
      onPress={onPress}
      style={[styles.select, open && styles.open]}
    >
      <Text tone={label === undefined ? 'faint' : 'plain'} style={styles.selected}>
        {shown}
      </Text>
      <Icon name={open ? 'chevron-up' : 'chevron-down'} size={18} color={ink.faint} />
    </Pressable>
  );
}

const useStyles = makeStyles(({ colors, fontSize, spacing, radius, size }) => ({
  field: { gap: spacing.sm },
  group: { fontWeight: '700', paddingTop: spacing.xs },
  select: {
    minHeight: size.touchMin,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: 10,
    borderRadius: radius.lg,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.inputFill,
  },
  open: { borderColor: colors.accent },
  selected: { flex: 1, minWidth: 0, fontSize: fontSize.input, lineHeight: 22 },
}));
