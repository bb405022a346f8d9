// Proves a phone number by text message and sets a new password for it. What a closed form asked for changes nothing.
import { useState } from 'react';
import { codedError } from '../../../lib/coded-error';
import { fieldsOf } from '../../../lib/json';
import type { OpenClient } from '../../features/control-plane/account/account-door';
import { usePress } from '../page-work/use-press';
import { useCore } from '../shell/app-core';
import { formFailure } from './form-failure';
import { isValidPhone, passwordResetValidation } from './sign-in-rules';
import { passwordResetTexts as texts, signInTexts } from './texts';
import { useCountdown } from './use-countdown';

export interface PasswordResetOptions {
  readonly baseUrl: string;
  readonly initialPhone: string;
  readonly onCancel: () => void;
  readonly onComplete: (phone: string) => void;
}

export function usePasswordReset({ baseUrl, initialPhone, onCancel, onComplete }: PasswordResetOptions) {
  const { changeAccount } = useCore();
  const [phone, setPhone] = useState(initialPhone);
  const [code, setCode] = useState('');
  const [password, setPassword] = useState('');
  const [confirmation, setConfirmation] = useState('');
  const [message, setMessage] = useState('');
  const { countdown, beginCountdown } = useCountdown();
  const { busy, press, drop } = usePress<'code' | 'reset'>();

  const run = async (
    name: 'code' | 'reset',
    ask: (client: OpenClient, phone: string) => Promise<unknown>,
    unconfirmed: string,
    done: (phone: string) => void,
  ) => {
    if (baseUrl === '') {
      setMessage(texts.problems.service);
      return;
    }
    setMessage('');
    const number = phone.trim();
    const confirmed = async () => {
      if (fieldsOf(await changeAccount((client) => ask(client, number)))['ok'] !== true) throw codedError('invalid_reset_response');
    };
    await press(name, confirmed, {
      done() {
        done(number);
      },
      failed(error) {
        setMessage(formFailure(error, unconfirmed));
      },
    });
  };

  /** Whether an action may begin with the number as it stands. */
  const isReady = () => {
    if (busy !== null) return false;
    if (isValidPhone(phone)) return true;
    setMessage(texts.problems.phone);
    return false;
  };

  return {
    phone,
    code,
    password,
    confirmation,
    message,
    countdown,
    /** What is on its way. */
    busy,
    setPhone,
    setCode,
    setPassword,
    setConfirmation,
    /** Settles with whether a code is on its way. */
    async sendCode(): Promise<boolean> {
      if (!isReady() || countdown > 0) return false;
      let sent = false;
      await run(
        'code',
        (client, number) => client.sendResetPasswordCode(baseUrl, number),
        signInTexts.codeUnconfirmed,
        () => {
          beginCountdown();
          setMessage(texts.codeSent);
          sent = true;
        },
      );
      return sent;
    },
    async reset(): Promise<void> {
      if (!isReady()) return;
      const problem = passwordResetValidation(phone.trim(), code, password, confirmation);
      if (problem !== null) {
        setMessage(problem);
        return;
      }
      await run('reset', (client, number) => client.resetPassword(baseUrl, number, code, password), texts.unconfirmed, onComplete);
    },
    cancel() {
      drop();
      onCancel();
    },
  };
}
