// Opens a computer to a friend: the computer begins, the owner shows with phone number and password who is asking, then it holds.
// Neither of the two leaves the phone by any other way than the computer's sealed one.
import { fieldsOf, isName, textOr } from '../../../lib/json';
import { createListeners } from '../../../lib/listeners';
import { isRefusal } from '../../../lib/write-or-find';
import type { AskBridge } from './letters';
import { computerOfShare, sharesInForce } from './read-computers';

export const shareDurations = ['permanent', 'half-year', 'month'] as const;
export type ShareDuration = (typeof shareDurations)[number];

interface ShareState {
  readonly duration: ShareDuration;
  readonly busy: 'beginning' | 'finishing' | null;
  /** What the computer has begun, and waits for. */
  readonly begun: {
    readonly id: string;
    /** As the computer knows the friend. */
    readonly peerName: string;
    readonly phoneMasked: string;
  } | null;
  readonly failure: { readonly of: 'begin' | 'finish'; readonly error: unknown } | null;
}

export type ShareCeremony = ReturnType<typeof createShareCeremony>;

export function createShareCeremony(askBridge: AskBridge, now: () => number, peer: string, first: ShareDuration) {
  const changed = createListeners<void>();
  let state: ShareState = { duration: first, busy: null, begun: null, failure: null };
  /** The opening of the sheet, or the duration, for which something is begun; what others began is cancelled. */
  let round: object | null = null;
  /** The shares that there were before this one; null when nobody could say. */
  let before: readonly string[] | null = null;

  const show = (next: Partial<ShareState>) => {
    state = { ...state, ...next };
    changed.tell();
  };
  const readShares = async () => sharesInForce(await askBridge('chat/me'), now());
  const cancel = (id: string) => {
    // What is not cancelled runs out.
    askBridge('chat/share/client/cancel', { id }).catch(() => undefined);
  };
  /** The computers that were opened since then, as far as anybody can say. */
  const readOpened = async (): Promise<readonly string[]> => {
    const known = before;
    if (known === null) return [];
    const shares = await readShares().catch(() => []);
    return shares.filter((share) => !known.includes(share)).map(computerOfShare);
  };

  return {
    subscribe: changed.add,
    state: () => state,

    /** Begins anew when something had begun; left out while anything is under way. */
    async begin(duration: ShareDuration): Promise<void> {
      if (state.busy !== null) return;
      if (state.begun !== null) cancel(state.begun.id);
      const own = (round = {});
      show({ duration, busy: 'beginning', begun: null, failure: null });
      try {
        const request = { peer, duration, locale: 'zh-CN', reception: { capability: 'agent.session' } };
        const [reply, shares] = await Promise.all([askBridge('chat/share/client/begin', request), readShares().catch(() => null)]);
        const { id, peerName, phoneMasked } = fieldsOf(reply);
        if (!isName(id)) throw new TypeError('the computer has begun nothing');
        if (round !== own) {
          cancel(id);
          return;
        }
        before = shares;
        show({ busy: null, begun: { id, peerName: textOr(peerName, ''), phoneMasked: textOr(phoneMasked, '') } });
      } catch (error) {
        if (round === own) show({ busy: null, failure: { of: 'begin', error } });
      }
    },

    /**
     * Null when the friend may use nothing. Otherwise the computers that are open to them now: which those are is decided by the one
     * that was asked. Empty when it does not say.
     */
    async finish(phone: string, password: string): Promise<readonly string[] | null> {
      const { begun, busy } = state;
      if (begun === null || busy !== null) return null;
      show({ busy: 'finishing', failure: null });
      const failure = await askBridge('chat/share/client/finish', { id: begun.id, method: 'password', phone, password }).then(
        () => null,
        (error: unknown) => ({ error }),
      );
      const opened = failure !== null && isRefusal(failure.error) ? [] : await readOpened();
      // Without an answer it may hold all the same.
      if (failure !== null && opened.length === 0) {
        show({ busy: null, failure: { of: 'finish', error: failure.error } });
        return null;
      }
      show({ busy: null, begun: null });
      return opened;
    },

    /** The user has gone. What begins only now is cancelled as soon as it has a name. */
    end(): void {
      round = null;
      if (state.begun !== null) cancel(state.begun.id);
      state = { ...state, busy: null, begun: null };
    },
  };
}
