// How a call to the computer or to a service fails.
import { fieldsOf } from '../../../../../lib/json';

/** An answer outside the two hundreds. From the account service `body` is a text for the user. */
export class OrvoRequestError extends Error {
  readonly status: number;
  readonly body: string;
  /** The service's own name for the failure. */
  readonly code?: string;
  /** Seconds until another try makes sense. */
  readonly retryAfter?: number;

  constructor(status: number, body: string, details: { readonly code?: string; readonly retryAfter?: number } = {}) {
    super(`请求失败：${status} ${body}`.trimEnd());
    this.name = 'OrvoRequestError';
    this.status = status;
    this.body = body;
    Object.assign(this, details);
  }
}

/** The computer no longer takes the phone's ticket for the local network. */
export class LanTransportLostError extends Error {
  constructor() {
    super('lan 票续期失败，回落隧道');
    this.name = 'LanTransportLostError';
  }
}

/** The call must not pass through the cloud, and there is no other way now. Its message is for the user. */
export class DirectOnlyUnavailableError extends Error {
  readonly code = 'direct_only_unavailable';

  constructor(message: string) {
    super(message);
    this.name = 'DirectOnlyUnavailableError';
  }
}

const refusalCodes: readonly unknown[] = ['invalid_grant', 'token_expired'];

/** The phone is not let in: signing in again may help, asking again does not. */
export function isAuthorizationError(error: unknown): boolean {
  const { status, code } = fieldsOf(error);
  return status === 401 || status === 403 || refusalCodes.includes(code);
}
