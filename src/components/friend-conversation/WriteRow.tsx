import { useState } from 'react';
import { TextInput, View } from 'react-native';
import { isAbort } from '../../../lib/coded-error';
import { showDialog } from '../../platform/dialog';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { SendButton } from '../composer/ComposerButtons';
import { friendsErrorMessage } from '../friends/words';
import { usePress } from '../page-work/use-press';
import { takeSent } from './take-sent';
import { talkTexts as texts } from './texts';

interface WriteRowProps {
  readonly isAboveKeyboard: boolean;
  readonly placeholder: string;
  readonly onSend: (text: string) => Promise<void>;
  readonly onSent: () => void;
}

const LONGEST = 4000;

/** The text stays until it has arrived, and one can go on writing meanwhile. */
export function WriteRow({ isAboveKeyboard, placeholder, onSend, onSent }: WriteRowProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const [draft, setDraft] = useState('');
  const [focused, setFocused] = useState(false);
  const { busy, press } = usePress<'send'>();
  const isSending = busy !== null;
  const text = draft.trim();
  const isReady = text !== '' && !isSending;
  const send = () => {
    if (!isReady) return;
    void press('send', () => onSend(text), {
      done() {
        setDraft((now) => takeSent(now, text));
        onSent();
      },
      failed(error) {
        if (!isAbort(error)) showDialog({ title: texts.notSent, message: friendsErrorMessage(error) });
      },
    });
  };
  return (
    <View style={[styles.row, isAboveKeyboard && styles.raised]}>
      <TextInput
        aria-label={placeholder}
        placeholder={placeholder}
        placeholderTextColor={ink.faint}
        selectionColor={colors.accent}
        value={draft}
        onChangeText={setDraft}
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
