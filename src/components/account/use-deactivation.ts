// Proves the account's own phone number by text message and asks for the end of the account.
import { useState } from 'react';
import { enterpriseRestriction, refusedCodeMessage } from '../../features/control-plane/clients/model/account-messages';
import { failureText } from '../../features/control-plane/core/failure-text';
import { showDialog } from '../../platform/dialog';
import { useOrvoStore, useCore } from '../shell/app-core';
import { deactivateTexts as texts } from './texts';

const reasonOf = (error: unknown, fallback: string) =>
  enterpriseRestriction(error) ?? refusedCodeMessage(error) ?? failureText(error, fallback);

export function useDeactivation(onClose: () => void) {
  const { store, accountClient } = useCore();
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
        await accountClient().sendDeactivateCode(store.getState().runtimeConfig.accountBaseUrl, phone);
        setSent(true);
      } catch (failure) {
        setError(reasonOf(failure, texts.codeNotSent));
      }
      setSending(false);
    },
    async submit(): Promise<void> {
      const { accountAccessToken: token, runtimeConfig, logoutAccount } = store.getState();
      if (!token) return;
      setSubmitting(true);
      setError(null);
      try {
        await accountClient().requestDeactivate(runtimeConfig.accountBaseUrl, token, code.trim());
        onClose();
        // Signed out only once that has been read.
        const leave = () => {
          logoutAccount().catch(() => undefined);
        };
        showDialog({ ...texts.done, buttons: [{ text: texts.understood, onPress: leave }] });
      } catch (failure) {
        setError(reasonOf(failure, texts.failed));
      }
      setSubmitting(false);
    },
  };
}
