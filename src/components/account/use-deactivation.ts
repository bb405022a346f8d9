// Proves the account's own phone number by text message and asks for the end of the account.
import { useState } from 'react';
import { showDialog } from '../../platform/dialog';
import { useOrvoStore, useCore } from '../shell/app-core';
import { deactivateTexts as texts } from './deactivate-texts';
import { endingFailure } from './form-failure';
import { signInTexts } from './texts';

export function useDeactivation(onClose: () => void) {
  const { store, changeAccount } = useCore();
  const phone = useOrvoStore((state) => state.accountUser?.email.trim() ?? '');
  const [code, setCode] = useState('');
  const [sending, setSending] = useState(false);
  const [sent, setSent] = useState(false);
  const [submitting, setSubmitting] = useState(false);
  const [error, setError] = useState<string | null>(null);
  return {
    /** Null when the account has none. */
    phone: /\d{6}/.test(phone) ? phone : null,
    code,
    sending,
    sent,
    submitting,
    error,
    setCode,
    async sendCode(): Promise<void> {
      setSending(true);
      setError(null);
      try {
        const { accountBaseUrl } = store.getState().runtimeConfig;
        await changeAccount((client) => client.sendDeactivateCode(accountBaseUrl, phone));
        setSent(true);
      } catch (failure) {
        setError(endingFailure(failure, texts.codeNotSent, signInTexts.codeUnconfirmed));
      }
      setSending(false);
    },
    async submit(): Promise<void> {
      const { writeAccount, logoutAccount } = store.getState();
      setSubmitting(true);
      setError(null);
      try {
        await writeAccount((calls) => calls.requestDeactivate(code.trim()), undefined);
        onClose();
        // Signed out only once that has been read.
        const leave = () => {
          logoutAccount().catch(() => undefined);
        };
        showDialog({ ...texts.done, buttons: [{ text: texts.understood, style: 'cancel', onPress: leave }] });
      } catch (failure) {
        setError(endingFailure(failure, texts.failed, texts.unconfirmed));
      }
      setSubmitting(false);
    },
  };
}
