// Claims invitations to be somebody's friend, each of them once. One that was opened before anybody had signed in waits on disk.
import { fieldsOf, textOr } from '../../../lib/json';
import { createSingleFlight } from '../../../lib/single-flight';
import { isRefusal } from '../../../lib/write-or-find';
import { inviteToken } from '../../../shared/friends/invite-token';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';

interface Invitations {
  /** Takes the token or its link, and answers what became of it: "pending" until the inviter accepts. */
  claimInvite(invitation: string): Promise<string>;
  /** For the next login; a later one takes its place. */
  keepInvite(token: string): Promise<void>;
  waitingInvite(): Promise<string | null>;
  dropInvite(): Promise<void>;
}

export function createInvitations({ deps: { storage } }: Core, ask: Ask<'friends'>): Invitations {
  const claims = createSingleFlight<string>();
  const waitingInvite = () => storage.loadPendingInviteTicket().catch(() => null);
  /** What is left behind is only asked about once more. */
  const dropInvite = async () => {
    await storage.clearPendingInviteTicket().catch(() => undefined);
  };
  const settle = async (token: string) => {
    if ((await waitingInvite()) === token) await dropInvite();
  };
  return {
    claimInvite(invitation) {
      const token = inviteToken(invitation) ?? invitation;
      return claims.join(token, async () => {
        try {
          const { status } = fieldsOf(await ask.friends.friendCommand('add', { invite: token }));
          await settle(token);
          return textOr(status, '');
        } catch (error) {
          if (isRefusal(error)) await settle(token);
          throw error;
        }
      });
    },
    async keepInvite(token) {
      await storage.savePendingInviteTicket(token);
    },
    waitingInvite,
    dropInvite,
  };
}
