// How the methods of the account client are written: the service's address first, then the token where a signed-in user is needed.
import { fieldsOf, listOf, type JsonRecord } from '../../../../../lib/json';
import type { AccountRequest, AccountRequestOptions } from '../account-requests';
import { buildAccountOperation, type AccountOperationId, type AccountOperationParams } from '../model/account-operations';

/** Of what others have written: a hundred messages that carry cards have more than a megabyte. */
export const LARGEST_TALK = 5 * 1024 * 1024;

/**
 * For calls that must not be given up too early. Refresh tokens and codes work only once, so the next try would be refused; and only its
 * answer tells of a new order, so the next try would order twice.
 */
export const WORKS_ONCE = { timeoutMs: 20_000 };

/** A field of the body without a value is left out. */
export type AskAccount = <Id extends AccountOperationId>(
  accountBaseUrl: string,
  operationId: Id,
  params: AccountOperationParams<Id>,
  body?: object,
  options?: AccountRequestOptions,
) => Promise<unknown>;

export function createAskAccount(request: AccountRequest): AskAccount {
  return async (accountBaseUrl, operationId, params, body, options) => {
    const { method, path } = buildAccountOperation(operationId, params);
    return request(accountBaseUrl, path, { ...options, method, body: body && JSON.stringify(body) });
  };
}

/** The reply's fields; none for an empty reply. */
export const fields = async (reply: Promise<unknown>): Promise<JsonRecord> => fieldsOf(await reply);

/** The list that a reply wraps. */
export const items = async (reply: Promise<unknown>): Promise<readonly unknown[]> => listOf(fieldsOf(await reply)['items']);
