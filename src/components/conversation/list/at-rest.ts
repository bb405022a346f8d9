import { clock } from '../../../platform/clock';

const REST_MS = 300;

/** Runs once when nothing has called it off for a while. A busy phone also has a frame's time to tell of a finger. */
export function atRest(run: () => void): () => void {
  let frame = 0;
  const cancel = clock.schedule(() => {
    frame = requestAnimationFrame(run);
  }, REST_MS);
  return () => {
    cancel();
    cancelAnimationFrame(frame);
  };
}
