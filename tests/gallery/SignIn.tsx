import { useState } from 'react';
import { accountAuthErrorMessage } from '../../src/features/control-plane/clients/model/account-messages';
import { SignInConsole } from '../../src/components/account/SignInConsole';
import { DialogHost } from '../../src/platform/dialog/DialogHost';
import { useTheme } from '../../src/theme/AppThemeProvider';

const soon = <T,>(value: T) => new Promise<T>((resolve) => setTimeout(resolve, 300, value));

/** An account service that knows the code 123456 and refuses every password. */
export function SignIn() {
  const { colors } = useTheme();
  const [error, setError] = useState<string | null>(null);
  const refuse = async () => {
    setError(null);
    await soon(undefined);
    setError(`请求失败：401 ${accountAuthErrorMessage(401)}`);
  };
  return (
    <>
      <SignInConsole
        accountBaseUrl="http://account.example"
        error={error}
        forms={{
          sendLoginCode: () => soon({ ok: true }),
          sendResetPasswordCode: () => soon({ ok: true }),
          resetPassword: (_url, _phone, code) => soon({ ok: code === '123456' }),
        }}
        loginToAccount={refuse}
        loginToAccountByCode={refuse}
        isSignedIn={() => false}
      />
      <DialogHost colors={colors} />
    </>
  );
}
