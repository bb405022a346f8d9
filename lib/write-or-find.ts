import { isAbort } from './coded-error';
import { lastingRead } from './lasting-read';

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
