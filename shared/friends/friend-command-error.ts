import { CodedError } from '../../lib/coded-error';

/** A friend command that was refused, also before it was sent, or whose answer cannot be used. */
export class FriendCommandError extends CodedError {
  readonly status: number;
  readonly retryAfterMs?: number;

  constructor(code: string, status = 400, details: { readonly retryAfterMs?: number } = {}) {
    super(code);
    this.status = status;
    Object.assign(this, details);
  }
}
