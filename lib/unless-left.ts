import { abortReason } from './coded-error';

/** Waits for the work, but no longer than until the signal aborts: then it fails with the signal's reason, and the work goes on. */
export async function unlessLeft<T>(work: Promise<T>, signal: AbortSignal): Promise<T> {
  let leave = () => undefined as void;
  const left = new Promise<never>((_, reject) => {
    leave = () => {
      reject(abortReason(signal));
    };
  });
  signal.addEventListener('abort', leave, { once: true });
  if (signal.aborted) leave();
  try {
    return await Promise.race([work, left]);
  } finally {
    signal.removeEventListener('abort', leave);
  }
}
