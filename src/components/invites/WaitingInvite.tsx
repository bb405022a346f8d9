import { router } from 'expo-router';
import { useEffect, useEffectEvent, useRef } from 'react';
import { isAbort } from '../../../lib/coded-error';
import { showDialog } from '../../platform/dialog';
import { inviteTexts as texts } from '../friends/texts';
import { claimText, friendsErrorMessage } from '../friends/words';
import { useOrvoStore, useCore } from '../shell/app-core';
import { askAboutInvite } from './ask-about-invite';

/** Claims an invitation that was opened before anybody had signed in, as soon as somebody has. */
export function WaitingInvite() {
  const { store } = useCore();
  const hydrated = useOrvoStore((state) => state.hydrated);
  const user = useOrvoStore((state) => state.accountUser?.id);
  const token = useOrvoStore((state) => state.accountAccessToken);
  /** Until it is known whether a computer has to be chosen: that sheet would cover the question. */
  const isArriving = useOrvoStore((state) => state.deviceSelectionState === 'loading');
  const isBusy = useRef(false);
  /** Who has said yes to which one. */
  const agreed = useRef('');

  const claim = useEffectEvent(async () => {
    const { waitingInvite, claimInvite, dropInvite } = store.getState();
    const ticket = await waitingInvite();
    if (ticket === null) return;
    const question = `${user} ${ticket}`;
    if (agreed.current !== question && !(await askAboutInvite())) {
      await dropInvite();
      return;
    }
    agreed.current = question;
    try {
      showDialog({ title: claimText(await claimInvite(ticket)), dismissable: true });
      router.push('/messages');
    } catch (error) {
      if (isAbort(error)) return;
      const isKept = (await waitingInvite()) !== null;
      const message = friendsErrorMessage(error) + (isKept ? texts.kept : '');
      showDialog({ title: texts.notAdded, message, buttons: [{ text: texts.understood }] });
    }
  });
  useEffect(() => {
    if (!hydrated || user === undefined || !token || isArriving || isBusy.current) return;
    isBusy.current = true;
    void claim().finally(() => {
      isBusy.current = false;
    });
  }, [hydrated, user, token, isArriving]);
  return null;
}
