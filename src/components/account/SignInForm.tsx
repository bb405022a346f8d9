import { useRef } from 'react';
import { View, type TextInput } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { TextField } from '../ui/TextField';
import { AgreementRow } from './AgreementRow';
import { CodeCells } from './CodeCells';
import { FormAlert } from './FormAlert';
import { PasswordField } from './PasswordField';
import { SendCodeButton } from './SendCodeButton';
import { phoneOf } from './sign-in-rules';
import { signInTexts as texts } from './texts';
import { isWholeCode, type SignIn } from './use-sign-in';

/** Phone number with password or text message code. */
export function SignInForm({ signIn, onReset }: { readonly signIn: SignIn; readonly onReset: () => void }) {
  const styles = useStyles();
  const secondInput = useRef<TextInput>(null);
  const goOn = () => {
    secondInput.current?.focus();
  };
  const { mode, submitting, sending } = signIn;
  const sendCode = async () => {
    if (await signIn.sendCode()) goOn();
  };
  return (
    <View style={styles.form}>
      <FormAlert alert={signIn.alert} isMended={signIn.alert?.problem !== signIn.problem} />
      <TextField
        label={texts.phone}
        icon="smartphone"
        placeholder={texts.phoneHint}
        value={signIn.phone}
        onChangeText={(text) => {
          signIn.setPhone(phoneOf(text));
        }}
        inputMode="numeric"
        autoComplete="tel"
        enterKeyHint="next"
        submitBehavior="submit"
        onSubmitEditing={goOn}
        trailing={
          mode === 'code' && (
            <SendCodeButton label={texts.sendCode} sending={sending} countdown={signIn.countdown} onPress={() => void sendCode()} />
          )
        }
      />
      {mode === 'code' ? (
        <CodeCells
          inputRef={secondInput}
          code={signIn.code}
          onChange={(code) => {
            signIn.setCode(code);
            if (isWholeCode(code)) void signIn.submit(code);
          }}
        />
      ) : (
        <PasswordField
          inputRef={secondInput}
          label={texts.password}
          icon="lock"
          placeholder={texts.passwordHint}
          value={signIn.password}
          onChangeText={signIn.setPassword}
          onSubmitEditing={() => void signIn.submit()}
        />
      )}
      <Button kind="quiet" role="link" label={texts.reset} disabled={submitting || sending} onPress={onReset} style={styles.reset} />
      <AgreementRow agreed={signIn.agreed} missing={signIn.problem === 'agreement'} onChange={signIn.setAgreed} />
      <Button
        label={submitting ? texts.submitting : texts.submit}
        spoken={texts.submitSpoken}
        busy={submitting}
        onPress={() => void signIn.submit()}
      />
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  form: { gap: spacing.md, marginTop: spacing.sm },
  reset: { alignSelf: 'flex-end', paddingHorizontal: 0, marginVertical: -spacing.sm },
}));
