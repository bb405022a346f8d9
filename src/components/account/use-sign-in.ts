// What the sign-in form holds and does. A login ends when the store has a user: whoever shows the form then removes it.
import { useState } from 'react';
import { Keyboard } from 'react-native';
import { isOutcomeUnknown } from '../../../lib/write-or-find';
import { accountFormError } from '../../features/control-plane/clients/model/account-messages';
import { useCore } from '../shell/app-core';
import { formFailure } from './form-failure';
import { CODE_LENGTH, isValidPhone, maskPhone, hasProblem, signInProblem, type SignInMode, type SignInProblem } from './sign-in-rules';
import { signInTexts } from './texts';
import { useCountdown } from './use-countdown';

export interface FormAlert {
  readonly kind: 'error' | 'ok' | 'notice';
  readonly text: string;
  /** What has to be mended in the form. */
  readonly problem?: SignInProblem;
}

/**
 * `accountBaseUrl` is empty when the build names no account service; `error` is the app-wide failure, after a failed login its
 * reason.
 */
export function useSignIn(accountBaseUrl: string, error: string | null) {
  const { store, changeAccount } = useCore();
  const [mode, setMode] = useState<SignInMode>('password');
  const [phone, setPhone] = useState('');
  const [password, setPassword] = useState('');
  const [code, setCode] = useState('');
  const [agreed, setAgreed] = useState(false);
  const [alert, setAlert] = useState<FormAlert | null>(null);
  const [submitting, setSubmitting] = useState(false);
  const [sending, setSending] = useState(false);
  const { countdown, beginCountdown } = useCountdown();
  const [seenError, setSeenError] = useState<string | null>(null);

  const fail = (text: string) => {
    setAlert({ kind: 'error', text });
  };
  const refuse = (problem: SignInProblem) => {
    setAlert({ kind: 'error', text: signInTexts.problems[problem], problem });
  };
  if (error !== seenError) {
    setSeenError(error);
    if (error !== null && error !== '') {
      fail(error);
      setSubmitting(false);
    }
  }

  const form = { mode: mode === 'code' ? mode : 'password', phone, password, code, agreed } as const;
  const problem = alert?.problem;
  return {
    mode,
    phone,
    password,
    code,
    agreed,
    alert,
    /** What the alert complains of, as long as that is so. */
    problem: problem !== undefined && hasProblem(form, problem) ? problem : undefined,
    submitting,
    sending,
    countdown,
    setPhone,
    setPassword,
    setCode,
    setAgreed,
    setAlert,
    switchMode(next: SignInMode) {
      if (next === mode) return;
      setMode(next);
      setAlert(null);
    },
    /** Settles with whether a code is on its way. */
    async sendCode(): Promise<boolean> {
      const number = phone.trim();
      if (!isValidPhone(number)) refuse('phone');
      else if (!sending && countdown === 0 && accountBaseUrl === '') fail(signInTexts.problems.service);
      else if (!sending && countdown === 0) {
        setSending(true);
        setAlert(null);
        try {
          await changeAccount((client) => client.sendLoginCode(accountBaseUrl, number));
          beginCountdown();
          setAlert({ kind: 'ok', text: signInTexts.codeSent(maskPhone(number)) });
          return true;
        } catch (failure) {
          const mayHaveCome = isOutcomeUnknown(failure);
          setAlert({ kind: mayHaveCome ? 'notice' : 'error', text: formFailure(failure, signInTexts.codeUnconfirmed) });
          return mayHaveCome;
        } finally {
          setSending(false);
        }
      }
      return false;
    },
    /** The last digit signs in by itself; it is not drawn yet, so it comes as `typedCode`. */
    async submit(typedCode = code.trim()): Promise<void> {
      if (mode === 'qr') return;
      const missing = signInProblem({ ...form, code: typedCode });
      if (missing !== undefined) {
        refuse(missing);
        return;
      }
      if (submitting) return;
      setSubmitting(true);
      setAlert(null);
      Keyboard.dismiss();
      const { loginToAccount, loginToAccountByCode } = store.getState();
      try {
        await (mode === 'password' ? loginToAccount(phone.trim(), password) : loginToAccountByCode(phone.trim(), typedCode));
      } catch (failure) {
        fail(accountFormError(failure));
      }
      const { accountUser, error: reason } = store.getState();
      if (accountUser !== null) return;
      setSubmitting(false);
      // The same reason as last time is no change that a drawing would see.
      if (reason !== null && reason !== '') fail(reason);
    },
    completeReset(number: string) {
      setPhone(number);
      setPassword('');
      setCode('');
      setMode('password');
      setAlert({ kind: 'ok', text: signInTexts.passwordSet });
    },
  };
}

export type SignIn = ReturnType<typeof useSignIn>;
export const isWholeCode = (code: string): boolean => code.length === CODE_LENGTH;
