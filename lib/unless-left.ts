import { abortReason } from './coded-error';

/** What the work answers. Whoever leaves by the signal waits no longer, and fails with its reason; the work goes on. */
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
