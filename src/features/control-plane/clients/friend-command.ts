// Sends the commands of the friends feature to the account service, and to nobody else: they carry what people write.
import { codedError } from '../../../../lib/coded-error';
import type { JsonRecord } from '../../../../lib/json';
import { relationshipRequest, type FriendOperation } from '../../../../shared/friends/friend-commands';
import { isSealedOrigin, normalizeBaseUrl } from '../core/base-url';
import type { AccountRequest } from './account-requests';

/** These must not be given up too early: an invitation can be claimed only once, and only its answer tells of a new one. */
const ONCE: ReadonlySet<FriendOperation> = new Set(['add', 'invite.create']);
const ONCE_MS = 20_000;

/** Refuses a command that is invalid, and one that only the user's computer can serve. */
export const createFriendCommand =
  (request: AccountRequest) =>
  async (accountBaseUrl: string, token: string, operation: FriendOperation, params: JsonRecord = {}): Promise<unknown> => {
    const { method, path, body } = relationshipRequest({ operation, params });
    if (!isSealedOrigin(normalizeBaseUrl(accountBaseUrl))) throw codedError('account_transport_untrusted');
    const patience = ONCE.has(operation) ? { timeoutMs: ONCE_MS } : {};
    return request(accountBaseUrl, path, { ...patience, method, token, refuseRedirects: true, body: body && JSON.stringify(body) });
  };
