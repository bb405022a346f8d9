import { useState } from 'react';
import { TextInput, View } from 'react-native';
import type { Writing } from '../../features/friends/writing';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { SendButton } from '../composer/ComposerButtons';
import { friendsErrorMessage } from '../friends/words';
import { tellFailure } from '../status/tell-failure';
import { talkTexts as texts } from './texts';
import { useWritten } from './use-writing';

interface WriteRowProps {
  readonly writing: Writing;
  readonly isAboveKeyboard: boolean;
  readonly placeholder: string;
  readonly onSend: (text: string) => Promise<void>;
}

const LONGEST = 4000;

export function WriteRow({ writing, isAboveKeyboard, placeholder, onSend }: WriteRowProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const [focused, setFocused] = useState(false);
  const { text, isReady, isSending, send: sendText } = useWritten(writing);
  const send = () => {
    if (!isReady) return;
    sendText(onSend, (error) => {
      tellFailure(error, texts.notSent, friendsErrorMessage(error));
    });
  };
  return (
    <View style={[styles.row, isAboveKeyboard && styles.raised]}>
      <TextInput
        aria-label={placeholder}
        placeholder={placeholder}
        placeholderTextColor={ink.faint}
        selectionColor={colors.accent}
        value={text}
        onChangeText={writing.write}
        maxLength={LONGEST}
        returnKeyType="send"
        submitBehavior="submit"
        onSubmitEditing={send}
        onFocus={() => {
          setFocused(true);
        }}
        onBlur={() => {
          setFocused(false);
        }}
        style={[styles.field, focused && styles.focused]}
      />
      <SendButton
        label={isSending ? texts.sending : texts.send}
        enabled={isReady}
        sending={isSending}
        sendingText={texts.sending}
        onPress={send}
      />
    </View>
  );
}

const useStyles = makeStyles(({ colors, fontSize, spacing, size }) => ({
  row: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  raised: { paddingBottom: spacing.sm },
  field: {
    flex: 1,
    minWidth: 0,
    minHeight: size.inputPill,
    paddingHorizontal: 18,
    paddingVertical: spacing.md,
    borderRadius: size.inputPill / 2,
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
    backgroundColor: colors.bgPanel,
    fontSize: fontSize.input,
    color: colors.text1,
    outlineWidth: 0,
  },
  focused: { borderColor: colors.accent },
}));
