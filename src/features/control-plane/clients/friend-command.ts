// Sends the commands of the friends feature to the account service, and to nobody else: they carry what people write.
import type { JsonRecord } from '../../../../lib/json';
import { codedError } from '../../../../lib/coded-error';
import { isSealedOrigin, normalizeBaseUrl } from '../core/base-url';
import type { AccountRequest } from './account-requests';

interface FriendCommand {
  readonly operation: string;
  readonly params: JsonRecord;
}

/** Refuses a command that is invalid, and one that only the user's computer can serve. */
type RelationshipRequest = (command: FriendCommand) => {
  readonly method: string;
  readonly path: string;
  readonly body?: object;
};

export function createFriendCommand(request: AccountRequest, relationshipRequest: RelationshipRequest) {
  return async (accountBaseUrl: string, token: string, operation: string, params: JsonRecord = {}): Promise<unknown> => {
    const { method, path, body } = relationshipRequest({ operation, params });
    if (!isSealedOrigin(normalizeBaseUrl(accountBaseUrl))) throw codedError('account_transport_untrusted');
    return request(accountBaseUrl, path, { method, token, refuseRedirects: true, body: body && JSON.stringify(body) });
  };
}
