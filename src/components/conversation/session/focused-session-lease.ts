// Makes a page's session the store's active one for as long as the page is in front. That ends when another session is opened, another
// account or computer is chosen, or another page comes in front. From then on the page leaves alone what others have set.
import { pcCacheOwner } from '../../../features/control-plane/core/owner-keys';
import { identityOf } from '../../../features/control-plane/core/snapshot-owner';
import { PENDING_ID } from '../../../features/control-plane/prompts/model/pending-first-message';
import type { RuntimeState, OrvoStore } from '../../../features/control-plane/runtime/published-state';

type LeaseState = Pick<RuntimeState, 'accountUser' | 'runtimeConfig' | 'activeSessionId' | 'setActiveSession'>;
interface LeaseStore {
  getState(): LeaseState;
  subscribe(listener: (state: LeaseState, previous: LeaseState) => void): () => void;
}

interface FocusedSession {
  readonly sessionId: string | undefined;
  /** What is saved, and nothing live until the user asks for it. */
  readonly cacheOnly: boolean;
  readonly isFocused: () => boolean;
}

/** Whose sessions these are. The workspace does not matter. */
const focusedSessionOwner = (state: LeaseState): string | null => pcCacheOwner(identityOf(state));

/** The lease made last for a store: only that one may set or clear its session. */
const newest = new WeakMap<LeaseStore, object>();

const NOTHING = { dispose: () => undefined };

export function createFocusedSessionLease(
  store: LeaseStore | OrvoStore,
  { sessionId, cacheOnly, isFocused }: FocusedSession,
): { readonly dispose: () => void } {
  if (!sessionId || sessionId === PENDING_ID || !isFocused()) return NOTHING;
  const lease = {};
  newest.set(store, lease);
  let owner: string | null = null;
  let isOwnerGone = false;
  let isRetired = false;
  let hasBound = false;
  /** This lease has made the session active, and clears it in the end. */
  let holds = false;

  const retire = () => {
    isRetired = true;
    holds = false;
  };
  /** Until the own session is active the one before it still is. */
  const hasTurnedAway = (now: string | null, before: string | null) => now !== before && now !== null && now !== sessionId;
  const bind = (again: boolean) => {
    const { activeSessionId, setActiveSession } = store.getState();
    if (again && activeSessionId !== null && activeSessionId !== sessionId) {
      retire();
      return;
    }
    hasBound = true;
    holds = true;
    if (activeSessionId !== sessionId) void setActiveSession(sessionId, cacheOnly);
  };
  const observe = (state: LeaseState, previous?: LeaseState) => {
    if (isRetired || newest.get(store) !== lease) return;
    if (!isFocused()) {
      isRetired = true;
      return;
    }
    const now = focusedSessionOwner(state);
    const before = previous === undefined ? null : focusedSessionOwner(previous);
    if (owner === null) {
      if (now === null) return;
      owner = now;
      bind(false);
    } else if ((now !== null && now !== owner) || (before !== null && before !== owner)) retire();
    else if (now === null) isOwnerGone = true;
    else if (isOwnerGone || (previous !== undefined && before === null)) {
      isOwnerGone = false;
      if (hasBound) bind(true);
    } else if (hasBound && previous !== undefined && hasTurnedAway(state.activeSessionId, previous.activeSessionId)) retire();
  };

  const unsubscribe = store.subscribe(observe);
  observe(store.getState());
  let isDisposed = false;
  return {
    dispose() {
      if (isDisposed) return;
      isDisposed = true;
      unsubscribe();
      if (newest.get(store) !== lease) return;
      newest.delete(store);
      const state = store.getState();
      if (holds && owner !== null && owner === focusedSessionOwner(state) && state.activeSessionId === sessionId)
        void state.setActiveSession(null);
    },
  };
}
