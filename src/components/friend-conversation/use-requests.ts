import { useRef, useSyncExternalStore } from 'react';
import { isRefusal } from '../../../lib/write-or-find';
import { encodeShareRequestCard, encodeShareResultCard } from '../../../shared/friends/share-card';
import { makeKey } from '../../features/friends/make-key';
import { isShareable } from '../../features/friends/model/share-devices';
import { writeOfRequest } from '../../features/friends/own-letters';
import { computersOf, type OwnComputer } from '../../features/friends/read-computers';
import { clock } from '../../platform/clock';
import { showDialog } from '../../platform/dialog';
import { random } from '../../platform/random';
import { friendsErrorMessage } from '../friends/words';
import { usePress } from '../page-work/use-press';
import { useWhenChanged } from '../page-work/use-when-changed';
import { useOrvoStore } from '../shell/app-core';
import { tellFailure } from '../status/tell-failure';
import { requestTexts as texts, talkTexts } from './texts';

const keyOf = (kind: string): string => makeKey(kind, { clock, random });

interface Talking {
  readonly person: string;
  readonly hasLetters: boolean;
  readonly isSealed: boolean;
  /** The computer is connected, and knows no friends. */
  readonly lacksService: boolean;
  readonly again: () => Promise<void>;
}

/** Asking for the use of a friend's computer, and answering such a request. */
export function useRequests({ person, hasLetters, isSealed, lacksService, again: readAgain }: Talking) {
  const askBridge = useOrvoStore((state) => state.askBridge);
  const bridgeCommand = useOrvoStore((state) => state.bridgeCommand);
  const { busy, press } = usePress<string>();
  /** The request of which nobody knows whether it has arrived: pressed again, it is the same one. */
  const open = useRef<{ readonly id: string; readonly key: string } | null>(null);
  const write = (idempotencyKey: string, text: string) => writeOfRequest(bridgeCommand, { to: person, text, idempotencyKey }, isSealed);
  const ask = async () => {
    const { id, key } = (open.current ??= { id: keyOf('req'), key: keyOf('mob-req') });
    try {
      await write(key, encodeShareRequestCard({ id }));
      open.current = null;
    } catch (error) {
      if (isRefusal(error)) open.current = null;
      throw error;
    }
  };
  const grantStates = useOrvoStore((state) => state.grantStates);
  const subscribeGrantStates = useOrvoStore((state) => state.subscribeGrantStates);
  const granted = useSyncExternalStore(subscribeGrantStates, grantStates);
  // A friend who has heard it has a letter that says so.
  const heard = [...granted.values()].filter((state) => state === 'heard').length;
  useWhenChanged(heard, () => void readAgain());

  const tell = (title: string) => (error: unknown) => {
    tellFailure(error, title, friendsErrorMessage(error));
  };
  /** Says why nothing can be asked of the computer. */
  const refuseWithout = (message: string) => {
    showDialog(lacksService ? texts.lacksService : { title: texts.needsComputer, message });
  };
  return {
    /** What is on its way: "request", "share", or the request that is being refused. */
    busy,
    request() {
      if (!hasLetters) {
        refuseWithout(texts.needsToRequest);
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
    /** Without a request: the computer through which the phone is connected, if it can be shared. */
    share(known: readonly OwnComputer[], offer: (computer: OwnComputer) => void) {
      if (!hasLetters) {
        refuseWithout(texts.needsToShare);
        return;
      }
      // The page may still be reading, or have read the letters only.
      const read = async () => (known.length > 0 ? known : computersOf(await askBridge('chat/me'), clock.wall()));
      void press('share', read, {
        done(own) {
          const computer = own.find(isShareable);
          if (computer === undefined) showDialog(texts.nothingToShare);
          else offer(computer);
        },
        failed: tell(talkTexts.failedAction),
      });
    },
    refuse(id: string) {
      const answer = async () => {
        await write(keyOf('mob-deny'), encodeShareResultCard({ id, state: 'denied' }));
        await readAgain();
      };
      void press(id, answer, { failed: tell(talkTexts.failedAction) });
    },
    granted,
  };
}
