// Errors that callers tell apart by a code, never by a sentence.

/** An error whose message is its code, so that both read the same in a log and in a test. */
export class CodedError extends Error {
  readonly code: string;

  constructor(code: string, options?: ErrorOptions) {
    super(code, options);
    this.name = 'CodedError';
    this.code = code;
  }
}

export function codedError(code: string, options?: ErrorOptions): CodedError {
  return new CodedError(code, options);
}

/** A failure that has a sentence for the user, in the user's language. Only `text` is ever shown, so the message may hold more. */
export class UserError extends Error {
  readonly text: string;
  readonly code?: string;

  constructor(text: string, { code, message = text, ...options }: ErrorOptions & { code?: string; message?: string } = {}) {
    super(message, options);
    this.name = 'UserError';
    this.text = text;
    if (code !== undefined) this.code = code;
  }
}

/** To be thrown where the words for the user are known; whoever shows the failure asks `failureText` for them. */
export const tellUser = (text: string, options?: ErrorOptions & { readonly code?: string }): UserError => new UserError(text, options);

/** A cancellation: callers drop their work silently and show nothing. */
export function abortError(code: string): CodedError {
  const error = new CodedError(code);
  error.name = 'AbortError';
  return error;
}

export function isAbort(error: unknown): boolean {
  return error instanceof Error && error.name === 'AbortError';
}

/** Why a signal has aborted, as the error to fail with. */
export function abortReason(signal: AbortSignal | undefined): Error {
  const reason: unknown = signal?.reason;
  return reason instanceof Error ? reason : abortError('request_aborted');
}

/** The text that names a failure in logs: an error's message, or "unknown". */
export function messageOf(error: unknown): string {
  return error instanceof Error && error.message !== '' ? error.message : 'unknown';
}
