import { useState, type ReactNode, type Ref } from 'react';
import { TextInput, useWindowDimensions, View, type TextInputProps } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from './Icon';
import type { IconName } from './icon-shapes';
import { Text } from './Text';

export interface TextFieldProps extends Omit<TextInputProps, 'style'> {
  /** Written above the field and read with it. */
  readonly label?: string;
  readonly icon?: IconName;
  /** For a field among other things. */
  readonly compact?: boolean;
  /** Names or sentences: the phone may begin them with a capital and correct them. Anything else is taken letter by letter. */
  readonly words?: boolean;
  /** What stands at the field's end: a button. */
  readonly trailing?: ReactNode;
  readonly inputRef?: Ref<TextInput>;
}

/** Enough for a phone number. What stands at the field's end goes below the text when it would leave less. */
const LEAST_ROOM = 100;

export function TextField({ label, icon, compact = false, words = false, trailing, inputRef, onFocus, onBlur, ...input }: TextFieldProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const { fontScale } = useWindowDimensions();
  const [focused, setFocused] = useState(false);
  return (
    <View style={styles.field}>
      {label !== undefined && (
        <Text variant="label" tone="quiet" aria-hidden>
          {label}
        </Text>
      )}
      <View style={[styles.box, compact && styles.compact, focused && styles.focused]}>
        <View style={[styles.text, compact && styles.near, { flexBasis: LEAST_ROOM * fontScale }]}>
          {icon !== undefined && <Icon name={icon} size={18} color={focused ? colors.accentBright : colors.text3} />}
          <TextInput
            aria-label={label}
            autoCapitalize={words ? 'sentences' : 'none'}
            autoCorrect={words}
            placeholderTextColor={ink.faint}
            selectionColor={colors.accent}
            {...input}
            ref={inputRef}
            style={[styles.input, (input.numberOfLines ?? 1) > 1 && styles.tall]}
            onFocus={(event) => {
              setFocused(true);
              onFocus?.(event);
            }}
            onBlur={(event) => {
              setFocused(false);
              onBlur?.(event);
            }}
          />
        </View>
        {trailing}
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors, fontSize, spacing, radius, size }) => ({
  field: { gap: spacing.sm },
  box: {
    minHeight: size.inputPill,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    alignContent: 'center',
    columnGap: spacing.md,
    paddingLeft: spacing.lg,
    paddingRight: spacing.xs,
    borderRadius: radius.xl,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.inputFill,
  },
  compact: { minHeight: size.touchMin, columnGap: spacing.sm, paddingLeft: spacing.md, borderRadius: radius.lg },
  focused: { borderColor: colors.accent, backgroundColor: colors.inputFillFocus },
  text: { flexGrow: 1, flexShrink: 1, minWidth: 0, alignSelf: 'stretch', flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  near: { gap: spacing.sm },
  input: {
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    paddingVertical: spacing.md,
    paddingRight: spacing.sm,
    fontSize: fontSize.input,
    color: colors.text1,
  },
  tall: { minHeight: 88, textAlignVertical: 'top' },
}));
