import { router } from 'expo-router';
import { useEffect, useEffectEvent, useRef } from 'react';
import { isAbort } from '../../../lib/coded-error';
import { failureDialog } from '../../features/control-plane/core/failure-text';
import { showDialog } from '../../platform/dialog';
import { inviteTexts as texts } from '../friends/texts';
import { claimText, friendsErrorMessage } from '../friends/words';
import { useCore } from '../shell/app-core';
import { askAboutInvite } from './ask-about-invite';

interface ClaimWaitingProps {
  readonly ticket: string;
  /** Another one is another try. */
  readonly login: string;
}

/** Claims an invitation that was opened before anybody had signed in. The user is asked once about each. */
export function ClaimWaiting({ ticket, login }: ClaimWaitingProps) {
  const { store } = useCore();
  const isBusy = useRef(false);
  const agreed = useRef('');
  const claim = useEffectEvent(async () => {
    const { waitingInvite, claimInvite, dropInvite } = store.getState();
    if (agreed.current !== ticket && !(await askAboutInvite())) {
      await dropInvite();
      return;
    }
    agreed.current = ticket;
    try {
      showDialog({ title: claimText(await claimInvite(ticket)), dismissable: true });
      router.push('/messages');
    } catch (error) {
      if (isAbort(error)) return;
      const isKept = (await waitingInvite()) !== null;
      const { title, message } = failureDialog(error, texts.notAdded, friendsErrorMessage(error));
      showDialog({ title, message: message + (isKept ? texts.kept : ''), buttons: [{ text: texts.understood }] });
    }
  });
  useEffect(() => {
    if (isBusy.current) return;
    isBusy.current = true;
    void claim().finally(() => {
      isBusy.current = false;
    });
  }, [ticket, login]);
  return null;
}
