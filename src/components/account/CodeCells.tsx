import { useState, type Ref } from 'react';
import { StyleSheet, TextInput, View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { CODE_LENGTH, digitsOf } from './sign-in-rules';
import { signInTexts } from './texts';

interface CodeCellsProps {
  readonly code: string;
  readonly inputRef: Ref<TextInput>;
  readonly onChange: (code: string) => void;
}

/**
 * The digits of a text message, one a cell. An input lies over them that nobody sees and takes what is typed or filled in; a
 * screen reader skips what is wholly transparent.
 */
export function CodeCells({ code, inputRef, onChange }: CodeCellsProps) {
  const styles = useStyles();
  const [focused, setFocused] = useState(false);
  return (
    <View style={styles.field}>
      <Text variant="label" tone="quiet" aria-hidden>
        {signInTexts.code}
      </Text>
      <View style={styles.cells}>
        {Array.from({ length: CODE_LENGTH }, (_, place) => (
          <View key={place} aria-hidden style={[styles.cell, focused && place === code.length && styles.next]}>
            <Text variant="heading">{code[place] ?? ''}</Text>
          </View>
        ))}
        <TextInput
          ref={inputRef}
          aria-label={signInTexts.codeSpoken}
          value={code}
          onChangeText={(text) => {
            onChange(digitsOf(text, CODE_LENGTH));
          }}
          inputMode="numeric"
          autoComplete="one-time-code"
          maxLength={CODE_LENGTH}
          caretHidden
          onFocus={() => {
            setFocused(true);
          }}
          onBlur={() => {
            setFocused(false);
          }}
          style={styles.input}
        />
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius, size, fontSize }) => ({
  field: { gap: spacing.sm },
  cells: { flexDirection: 'row', gap: spacing.sm },
  cell: {
    flex: 1,
    minHeight: size.inputPill,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.md,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.inputFill,
  },
  next: { borderColor: colors.accent, backgroundColor: colors.inputFillFocus },
  input: { ...StyleSheet.absoluteFill, opacity: 0.02, fontSize: fontSize.input },
}));
