import { useRef } from 'react';
import type { TextInput } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useBackButton } from '../../platform/back-button';
import { makeStyles } from '../../theme/make-styles';
import { ScrollAboveKeyboard } from '../shell/ScrollAboveKeyboard';
import { TapGuard } from '../status/TapGuard';
import { Button } from '../ui/Button';
import { Text } from '../ui/Text';
import { TextField } from '../ui/TextField';
import { SendCodeButton } from './SendCodeButton';
import { CODE_LENGTH, digitsOf, phoneOf } from './sign-in-rules';
import { PASSWORD_RULE, passwordResetTexts as texts } from './texts';
import { usePasswordReset, type PasswordResetOptions } from './use-password-reset';

/** Sets a password for an account that has none, or a new one for a forgotten one. */
export default function PasswordResetPanel(options: PasswordResetOptions) {
  const styles = useStyles();
  const insets = useSafeAreaInsets();
  const form = usePasswordReset(options);
  useBackButton(form.cancel);
  const codeInput = useRef<TextInput>(null);
  const { busy, countdown } = form;
  const sendCode = async () => {
    if (await form.sendCode()) codeInput.current?.focus();
  };
  const secret = {
    secureTextEntry: true,
    autoComplete: 'new-password',
    readOnly: busy !== null,
  } as const;
  return (
    <ScrollAboveKeyboard
      style={styles.panel}
      contentContainerStyle={[styles.content, { paddingTop: insets.top + 40, paddingBottom: insets.bottom + 24 }]}
    >
      <Text variant="heading" role="heading">
        {texts.title}
      </Text>
      <Text tone="quiet">{texts.explanation}</Text>
      <TextField
        aria-label={texts.phoneSpoken}
        icon="smartphone"
        placeholder={texts.phone}
        value={form.phone}
        onChangeText={(text) => {
          form.setPhone(phoneOf(text));
        }}
        inputMode="tel"
        autoComplete="tel"
        readOnly={busy !== null}
        trailing={
          <SendCodeButton
            label={texts.sendCode}
            countdown={countdown}
            sending={busy === 'code'}
            disabled={busy !== null}
            onPress={() => void sendCode()}
          />
        }
      />
      <TextField
        inputRef={codeInput}
        aria-label={texts.codeSpoken}
        icon="check-circle"
        placeholder={texts.code}
        value={form.code}
        onChangeText={(text) => {
          form.setCode(digitsOf(text, CODE_LENGTH));
        }}
        inputMode="numeric"
        autoComplete="one-time-code"
        readOnly={busy !== null}
      />
      <Text variant="caption" tone="quiet">
        {PASSWORD_RULE}
      </Text>
      <TextField
        {...secret}
        aria-label={texts.newPassword}
        icon="lock"
        placeholder={texts.newPassword}
        value={form.password}
        onChangeText={form.setPassword}
      />
      <TextField
        {...secret}
        aria-label={texts.confirmationSpoken}
        icon="lock"
        placeholder={texts.confirmation}
        value={form.confirmation}
        onChangeText={form.setConfirmation}
      />
      <Text aria-live="polite" tone="quiet" style={styles.message}>
        {form.message}
      </Text>
      <Button label={texts.confirm} busy={busy === 'reset'} disabled={busy !== null} onPress={() => void form.reset()} />
      <Button kind="quiet" label={texts.cancel} onPress={form.cancel} />
      <TapGuard />
    </ScrollAboveKeyboard>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  panel: { flex: 1, alignSelf: 'stretch', backgroundColor: colors.bgBase },
  content: { width: '100%', maxWidth: 440, alignSelf: 'center', paddingHorizontal: spacing.lg, gap: spacing.md },
  message: { minHeight: 21 },
}));
