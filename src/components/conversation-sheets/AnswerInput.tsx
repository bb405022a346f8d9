import { useState, type Ref } from 'react';
import { TextInput, type TextInputProps } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';

interface AnswerInputProps extends Omit<TextInputProps, 'style'> {
  readonly ref?: Ref<TextInput>;
}

/** Takes what it is given: names, addresses and commands are not for the phone to improve. */
export function AnswerInput({ multiline = false, ...input }: AnswerInputProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const [focused, setFocused] = useState(false);
  return (
    <TextInput
      autoCapitalize="none"
      autoCorrect={false}
      placeholderTextColor={ink.faint}
      selectionColor={colors.accent}
      multiline={multiline}
      {...input}
      onFocus={() => {
        setFocused(true);
      }}
      onBlur={() => {
        setFocused(false);
      }}
      style={[styles.input, multiline && styles.tall, focused && styles.focused]}
    />
  );
}

const useStyles = makeStyles(({ colors, fontSize, radius }) => ({
  input: {
    minHeight: 48,
    paddingHorizontal: 14,
    paddingVertical: 10,
    borderRadius: radius.lg,
    borderWidth: 1,
    borderColor: colors.hairline,
    backgroundColor: colors.inputFill,
    fontSize: fontSize.input,
    color: colors.text1,
  },
  tall: { minHeight: 88, textAlignVertical: 'top' },
  focused: { borderColor: colors.accent, backgroundColor: colors.inputFillFocus },
}));
