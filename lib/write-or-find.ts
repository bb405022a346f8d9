// The one way to change something at the computer or at a service, so that people are told what is true of it.
//
//   done ──▶ the answer        refused ──▶ the refusal        no answer ──▶ somebody looks: done, not done, or nobody knows
//
// A write is never repeated: where only its answer was late or lost, it has done its work.
import { CodedError, codedError, isAbort } from './coded-error';
import { fieldsOf, isFlag, isNumber, isText, type JsonRecord, textOr } from './json';
import { lastingRead } from './lasting-read';

/** The code of a refusal that has no status of its own. */
export const REFUSED = 'refused';

/** Another try may succeed: once the caller has signed in, is quicker, or has waited. */
const PASSING: readonly unknown[] = [401, 408, 429];
const isPage = (body: unknown) => /^\s*</.test(textOr(body, ''));

/**
 * Whether a request was answered and refused: then surely nothing was done. After any other failure it may have been: a fault of the
 * server, a page from somebody on the way, a time-out and a broken connection say nothing.
 */
export function isRefusal(error: unknown): boolean {
  const { status, body, code } = fieldsOf(error);
  return code === REFUSED || (isNumber(status) && status >= 400 && status < 500 && !PASSING.includes(status) && !isPage(body));
}

const withoutEffect = new WeakSet<object>();

/** Marks a failure after which surely nothing was done, whatever its status is: for example because nothing has left the phone. */
export function nothingDone<Failure>(error: Failure): Failure {
  if (error instanceof Error) withoutEffect.add(error);
  return error;
}

/** What fails on a phone that has had no network from the start has done nothing. */
export async function withoutEffectOffline<Reply>(isOffline: boolean, ask: () => Promise<Reply>): Promise<Reply> {
  try {
    return await ask();
  } catch (error) {
    throw isOffline ? nothingDone(error) : error;
  }
}

/** Whether this try has surely done nothing. One before it may have. */
export function isWithoutEffect(error: unknown): boolean {
  const { status } = fieldsOf(error);
  return isRefusal(error) || status === 401 || status === 429 || (error instanceof Error && withoutEffect.has(error));
}

export const OUTCOME_UNKNOWN = 'outcome_unknown';

/** Nobody has answered, and nobody could look: it may have been done. Whoever shows it says so, and what to do. */
class OutcomeUnknownError extends CodedError {
  constructor(cause: unknown) {
    super(OUTCOME_UNKNOWN, { cause });
  }
}

export const isOutcomeUnknown = (error: unknown): boolean => error instanceof OutcomeUnknownError;

/**
 * For a write whose answer says what was done: an answer of which nothing could be read counts as none. To be called within `write`, so
 * that `find` looks then.
 */
export function requireAnswer<Answer>(read: Answer): NonNullable<Answer> {
  if (read === undefined || read === null) throw codedError('answer_missing');
  return read;
}

/** The same for an answer whose `ok` says whether it was done, or whose `error` says why not. */
export function requireVerdict(answer: unknown): JsonRecord {
  const fields = fieldsOf(answer);
  requireAnswer(isFlag(fields['ok']) || isText(fields['error']) || null);
  return fields;
}

/**
 * Looks whether something was done although no answer came. Answers undefined when it surely was not, and fails when that cannot be told,
 * as when a list has further pages. Undefined in place of the function: nobody can look.
 */
export type Find<Done> = (() => Promise<Done | undefined>) | undefined;

/** What has become of a write that nobody has answered: undefined when it surely was not done. */
export async function lookFor<Done>(find: Find<Done>, cause?: unknown): Promise<Done | undefined> {
  const unknown = new OutcomeUnknownError(cause);
  if (find === undefined) throw unknown;
  return lastingRead(find, () => false).catch(() => {
    throw unknown;
  });
}

interface Write<Done> {
  readonly write: () => Promise<Done>;
  readonly find: Find<Done>;
}

export async function writeOrFind<Done>({ write, find }: Write<Done>): Promise<Done> {
  try {
    return await write();
  } catch (error) {
    if (isAbort(error) || isWithoutEffect(error)) throw error;
    const done = await lookFor(find, error);
    if (done === undefined) throw error;
    return done;
  }
}
