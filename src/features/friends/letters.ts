// Talks with friends and with the assistants of computers, through the user's own computer.
import { fieldsOf, isRecord, textOr, type JsonRecord } from '../../../lib/json';
import { FriendCommandError } from '../../../shared/friends/friend-command-error';
import type { FriendOperation } from '../../../shared/friends/friend-commands';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';

/** `directOnly`: not through the cloud, which could read it. Without another way nothing is sent. */
export type AskBridge = (path: string, body?: JsonRecord, directOnly?: boolean) => Promise<unknown>;

interface Letters {
  /** Asks the friends' service of the computer. Fails at once with "pc_bridge_offline" while that is away. */
  askBridge: AskBridge;
  /** The same for a friend command, which the computer answers from its own mailbox where the account service has none. */
  bridgeCommand(operation: FriendOperation, params?: JsonRecord, directOnly?: boolean): Promise<unknown>;
}

export function createLetters(_core: Core, ask: Ask<'computer'>): Letters {
  const askBridge: AskBridge = async (path, body, directOnly) => {
    const send = (to = path) => ask.computer.sealed((calls, accountId) => calls.callFriendsBridge(to, accountId, body, directOnly));
    try {
      return unwrap(await send());
    } catch (error) {
      // Only a read renews an expired token. A request that was refused has done nothing, so it may go out again.
      if (fieldsOf(error)['status'] !== 401) throw error;
      await send('chat/me');
      return unwrap(await send());
    }
  };
  return {
    askBridge,
    bridgeCommand: (operation, params = {}, directOnly) => askBridge('command', { operation, params }, directOnly),
  };
}

/** The computer may put its answer into an envelope that says whether it went well. */
function unwrap(reply: unknown): unknown {
  if (!isRecord(reply) || !('ok' in reply)) return reply;
  const { ok, error, data } = reply;
  if (ok === false) throw new FriendCommandError(textOr(error, textOr(fieldsOf(error)['code'], 'friend_bridge_failed')));
  return 'data' in reply ? data : reply;
}
