// The conversation that was in front last: it is what other pages mean by "the current one", as none is in front while they are.
import { pcCacheOwner } from '../../features/control-plane/core/owner-keys';
import { identityOf } from '../../features/control-plane/core/snapshot-owner';
import type { RuntimeState } from '../../features/control-plane/runtime/published-state';

type Whose = Pick<RuntimeState, 'accountUser' | 'runtimeConfig'>;

let last: { readonly owner: string | null; readonly sessionId: string } | undefined;

export function noteSession(state: Whose, sessionId: string): void {
  last = { owner: pcCacheOwner(identityOf(state)), sessionId };
}

/** Null when it was another account's or another computer's. */
export const lastSession = (state: Whose): string | null => (last?.owner === pcCacheOwner(identityOf(state)) ? last.sessionId : null);
