/*
 * Runs the login form against answers made up on the spot. Logins go through the store, whose
 * actions are replaced by a refusal; codes and the new password go through the `account` prop.
 * Everything takes 300 ms, so the busy states can be seen.
 */
import { useState } from 'react';
import { LoginConsole } from '../../src/components/account/LoginConsole';
import { DialogHost } from '../../src/components/status/DialogHost';
import { accountAuthErrorMessage } from '../../src/features/control-plane/clients/model/account-messages';
import { SampleCore } from '../screens/sample-core';
import { createSampleStore } from '../screens/sample-store';

/**
 * `setTimeout` passes its third argument on to `resolve`. The comma in `<T,>` keeps TSX from
 * reading a tag.
 */
const soon = <T,>(value: T) => new Promise<T>((resolve) => setTimeout(resolve, 300, value));

/** An account service that knows the code 123456 and refuses every login. */
export function SignIn() {
  const [store] = useState(() => {
    const sample = createSampleStore({ accountUser: null });
    // Clears the error first, so that a second refusal with the same words is again a change. The
    // failure is told by the store; the promise itself resolves.
    const refuse = async () => {
      sample.setState({ error: null });
      await soon(undefined);
      sample.setState({ error: `请求失败：401 ${accountAuthErrorMessage(401)}` });
    };
    sample.setState({ loginToAccount: refuse, loginToAccountByCode: refuse });
    return sample;
  });
  return (
    <SampleCore
      store={store}
      account={{
        sendLoginCode: () => soon({ ok: true }),
        sendResetPasswordCode: () => soon({ ok: true }),
        // Looks at the code alone; address and phone number are ignored.
        resetPassword: (_url: string, _phone: string, code: string) => soon({ ok: code === '123456' }),
      }}
    >
      <LoginConsole />
      <DialogHost />
    </SampleCore>
  );
}
