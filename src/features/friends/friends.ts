// What people do with each other: friends, requests, invitations, blocks and the bell. The account service decides; here is only
// known which saved lists a command has changed.
import type { JsonRecord } from '../../../lib/json';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { oldAfter } from './model/old-after';

interface Friends {
  /** Fails with "not_logged_in" when nobody is signed in, and as cancelled when somebody else is before it has ended. */
  friendCommand(operation: FriendOperation, params?: JsonRecord): Promise<unknown>;
}

export function createFriends({ deps }: Core, ask: Ask<'accountCalls'>): Friends {
  return {
    async friendCommand(operation, params = {}) {
      try {
        return await ask.accountCalls.ask((calls) => calls.friendCommand(operation, params));
      } finally {
        // Also after a failure: it may have been done without an answer, or refused because the lists were old.
        for (const domain of oldAfter(operation)) deps.outdated.tell({ scope: 'cloud', domain });
      }
    },
  };
}
