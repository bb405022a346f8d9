// Claims invitations to be somebody's friend, each of them once. One that was opened before anybody had signed in waits on disk.
import { fieldsOf, textOr } from '../../../lib/json';
import { createSingleFlight } from '../../../lib/single-flight';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';

interface Invitations {
  /** Answers what became of it: "pending" until the inviter accepts. */
  claimInvite(ticket: string): Promise<string>;
}

export function createInvitations(_core: Core, ask: Ask<'friends'>): Invitations {
  const claims = createSingleFlight<string>();
  return {
    claimInvite: (ticket) =>
      claims.join(ticket, async () => textOr(fieldsOf(await ask.friends.friendCommand('add', { invite: ticket }))['status'], '')),
  };
}
