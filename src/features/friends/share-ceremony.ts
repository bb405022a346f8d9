// How the owner of a computer opens it to a friend: the computer begins, the owner shows with phone number and password who is asking,
// then it holds. Neither of the two leaves the phone by any other way than the computer's sealed one.
import { fieldsOf, isName, textOr } from '../../../lib/json';
import { createListeners } from '../../../lib/listeners';
import type { NewShare } from './grants';
import type { AskBridge } from './letters';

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

interface CeremonyOptions extends Pick<NewShare, 'person' | 'request'> {
  readonly askBridge: AskBridge;
  readonly openComputer: (share: NewShare) => Promise<readonly string[]>;
  readonly duration: ShareDuration;
}

export type ShareCeremony = ReturnType<typeof createShareCeremony>;

export function createShareCeremony({ askBridge, openComputer, person, request, duration: first }: CeremonyOptions) {
  const changed = createListeners<void>();
  let state: ShareState = { duration: first, busy: null, begun: null, failure: null };
  /** The opening of the sheet, or the duration, for which something is begun; what others began is cancelled. */
  let round: object | null = null;

  const show = (next: Partial<ShareState>) => {
    state = { ...state, ...next };
    changed.tell();
  };
  const cancel = (id: string) => {
    // What is not cancelled runs out.
    askBridge('chat/share/client/cancel', { id }).catch(() => undefined);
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
        const wish = { peer: person, duration, locale: 'zh-CN', reception: { capability: 'agent.session' } };
        const { id, peerName, phoneMasked } = fieldsOf(await askBridge('chat/share/client/begin', wish));
        if (!isName(id)) throw new TypeError('the computer has begun nothing');
        if (round !== own) {
          cancel(id);
          return;
        }
        show({ busy: null, begun: { id, peerName: textOr(peerName, ''), phoneMasked: textOr(phoneMasked, '') } });
      } catch (error) {
        if (round === own) show({ busy: null, failure: { of: 'begin', error } });
      }
    },

    /** The computers that are open to the friend now; none are named where nobody can say. Null when it has failed. */
    async finish(phone: string, password: string): Promise<readonly string[] | null> {
      const { begun, busy } = state;
      if (begun === null || busy !== null) return null;
      show({ busy: 'finishing', failure: null });
      try {
        const opened = await openComputer({ id: begun.id, person, phone, password, request });
        show({ busy: null, begun: null });
        return opened;
      } catch (error) {
        show({ busy: null, failure: { of: 'finish', error } });
        return null;
      }
    },

    /** The user has gone. What begins only now is cancelled as soon as it has a name. */
    end(): void {
      round = null;
      if (state.begun !== null) cancel(state.begun.id);
      state = { ...state, busy: null, begun: null };
    },
  };
}
