// How a call to the computer or to a service fails.
import { UserError } from '../../../../../lib/coded-error';
import { fieldsOf, parseJson, textOr } from '../../../../../lib/json';
import { nothingDone } from '../../../../../lib/write-or-find';

/** What services write for the user is in the user's language. */
export const isForUser = (text: string): boolean => /\p{Script=Han}/u.test(text);

/** The reason within a reply's body. Pages of proxies, and what only programs read, hold none. */
function reasonIn(body: string): string {
  const { error, message } = fieldsOf(parseJson(body));
  const told = textOr(fieldsOf(error)['message'], textOr(message, ''));
  const reason = (isForUser(told) ? told : body).trim();
  return reason.length <= 180 && !/^[[{]|<|[\n\r]/.test(reason) ? reason : '';
}

/** An answer outside the two hundreds. The message holds the whole body, the text for the user only what was written for people. */
export class OrvoRequestError extends UserError {
  readonly status: number;
  readonly body: string;
  /** Seconds until another try makes sense. */
  readonly retryAfter?: number;

  constructor(status: number, body: string, details: { readonly code?: string; readonly retryAfter?: number } = {}) {
    super(`请求失败：${status} ${reasonIn(body)}`.trimEnd(), { message: `请求失败：${status} ${body}`.trimEnd() });
    this.name = 'OrvoRequestError';
    this.status = status;
    this.body = body;
    Object.assign(this, details);
  }
}

/** The local network carries no more calls. The computer has not heard of this one. */
export class LanTransportLostError extends Error {
  /** Nobody answers there. Else the phone's ticket is not taken, and another road has been chosen already. */
  readonly isSilent: boolean;

  constructor({ isSilent = false } = {}) {
    super('lan 票续期失败，回落隧道');
    this.name = 'LanTransportLostError';
    this.isSilent = isSilent;
    nothingDone(this);
  }
}

/** The call must not pass through the cloud, and there is no other way now. It says what is needed. */
export class DirectOnlyUnavailableError extends UserError {
  constructor(text: string) {
    super(text, { code: 'direct_only_unavailable' });
    this.name = 'DirectOnlyUnavailableError';
    nothingDone(this);
  }
}

const refusalCodes: readonly unknown[] = ['invalid_grant', 'token_expired'];

/** The phone is not let in: signing in again may help, asking again does not. */
export function isConnectionAuthorizationError(error: unknown): boolean {
  const { status, code } = fieldsOf(error);
  return status === 401 || status === 403 || refusalCodes.includes(code);
}
