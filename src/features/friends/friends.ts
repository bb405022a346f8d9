// What people do with each other: friends, requests, invitations, blocks and the bell. The account service decides; this file only knows
// which saved lists are old afterwards.
import { fieldsOf, type JsonRecord } from '../../../lib/json';
import { requireAnswer, writeOrFind } from '../../../lib/write-or-find';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import { readInvitation } from '../../../shared/friends/invite-token';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { oldAfter, oldAfterNews } from './model/old-after';
import type { Command } from './read-computers';
import { findFriendChange, isFriendChange } from './was-done';

interface Friends {
  /**
   * Fails with "not_logged_in" when nobody is signed in, and as cancelled when another user signs in meanwhile. When no answer comes to a
   * command that changes something, this finds out whether it was done, and answers null if so.
   */
  friendCommand(operation: FriendOperation, params?: JsonRecord): Promise<unknown>;
}

export function createFriends({ deps }: Core, ask: Ask<'accountCalls'>): Friends {
  /** How many notifications wait. Another number means news; another cursor does not, as it may differ each time. */
  let known: unknown;
  const outdate = (domains: readonly string[]) => {
    for (const domain of domains) deps.outdated.tell({ scope: 'cloud', domain });
  };
  return {
    async friendCommand(operation, params = {}) {
      const command: Command = (name, its) => ask.accountCalls.ask((calls) => calls.friendCommand(name, its));
      const change = async () => {
        const reply = await command(operation, params);
        if (operation === 'invite.create') requireAnswer(readInvitation(reply));
        return reply;
      };
      try {
        const reply = await (isFriendChange(operation)
          ? writeOrFind({ write: change, find: findFriendChange(command, operation, params) })
          : command(operation, params));
        const { unreadCount = known } = fieldsOf(reply);
        if (known !== undefined && unreadCount !== known) outdate(oldAfterNews(operation));
        known = unreadCount;
        return reply;
      } finally {
        // Also after a failure: it may have been done without an answer, or refused because the lists were old.
        outdate(oldAfter(operation));
      }
    },
  };
}
