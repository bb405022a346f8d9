import { useRef } from 'react';
import { isAbort } from '../../../lib/coded-error';
import { encodeShareRequestCard, encodeShareResultCard } from '../../../shared/friends/share-card';
import { wasRefused } from '../../features/friends/send-text';
import { clock } from '../../platform/clock';
import { showDialog } from '../../platform/dialog';
import { random } from '../../platform/random';
import { friendsErrorMessage } from '../friends/words';
import { useApp } from '../shell/app-core';
import { usePress } from '../shell/use-press';
import { requestTexts as texts, talkTexts } from './texts';

/** Names a letter or a request, so that it counts once. */
export const makeKey = (kind: string): string => `${kind}-${clock.wall()}-${random().toString(36).slice(2, 8)}`;

/** Asking for the use of a friend's computer, and answering such a request. */
export function useRequests(person: string, isConnected: boolean, readAgain: () => Promise<void>) {
  const bridgeCommand = useApp((state) => state.bridgeCommand);
  const { busy, press } = usePress<string>();
  /** The request of which nobody knows whether it has arrived: pressed again, it is the same one. */
  const open = useRef<{ readonly id: string; readonly key: string } | null>(null);
  const write = (idempotencyKey: string, text: string) => bridgeCommand('send', { to: person, text, idempotencyKey });
  const ask = async () => {
    const { id, key } = (open.current ??= { id: makeKey('req'), key: makeKey('mob-req') });
    try {
      await write(key, encodeShareRequestCard({ id }));
      open.current = null;
    } catch (error) {
      if (wasRefused(error)) open.current = null;
      throw error;
    }
  };
  const tell = (title: string) => (error: unknown) => {
    if (!isAbort(error)) showDialog({ title, message: friendsErrorMessage(error) });
  };
  return {
    /** The card that is being refused. */
    refusing: busy,
    request() {
      if (!isConnected) {
        showDialog({ title: texts.needsComputer, message: texts.needsToRequest });
        return;
      }
      void press('request', ask, {
        done() {
          showDialog(texts.requested);
          void readAgain();
        },
        failed: tell(talkTexts.notSent),
      });
    },
    refuse(id: string) {
      const answer = async () => {
        await write(makeKey('mob-deny'), encodeShareResultCard({ id, state: 'denied' }));
        await readAgain();
      };
      void press(id, answer, { failed: tell(talkTexts.failedAction) });
    },
    /** Its loss changes nothing: the friend has the computers all the same. */
    async tellShared(id: string, devices: readonly string[]) {
      await write(makeKey('mob-res'), encodeShareResultCard({ id, state: 'approved', devices })).catch(() => undefined);
    },
  };
}
