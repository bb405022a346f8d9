// An invitation that was opened before anybody had signed in.
import type { RawKeys } from './content-cache-store';

const KEY = 'orvo.mobile.pending-invite-ticket';

export function createPendingInvite(store: RawKeys) {
  return {
    async loadPendingInviteTicket(): Promise<string | null> {
      return (await store.read(KEY))?.trim() || null;
    },
    savePendingInviteTicket: (ticket: string) => store.write(KEY, ticket),
    clearPendingInviteTicket: () => store.delete(KEY),
  };
}
