import { isAbort } from './coded-error';
import { fieldsOf, isNumber } from './json';
import { lastingRead } from './lasting-read';

/** Another try may be heard: who asks has to sign in, to be quicker or to wait. */
const PASSING: readonly unknown[] = [401, 408, 429];

/** Whether somebody has answered a request, and does not take it. After anything else it may have been done. */
export function isRefusal(error: unknown): boolean {
  const { status } = fieldsOf(error);
  return isNumber(status) && status >= 400 && status < 500 && !PASSING.includes(status);
}

interface Write<Done> {
  readonly write: () => Promise<Done>;
  /** Looks whether it was done all the same. */
  readonly find: () => Promise<Done | undefined>;
  /** Whether a failure says that it was not. */
  readonly wasRefused?: (error: unknown) => boolean;
}

/** A write is never repeated. Where only its answer was late or lost, it has done its work: so after a failure somebody looks. */
export async function writeOrFind<Done>({ write, find, wasRefused = () => false }: Write<Done>): Promise<Done> {
  try {
    return await write();
  } catch (error) {
    const done = isAbort(error) || wasRefused(error) ? undefined : await lastingRead(find, () => false).catch(() => undefined);
    if (done === undefined) throw error;
    return done;
  }
}
