import { createMotion } from './create-motion';

/** What tells of a wait. Most waits are over before one could read of them, so it shows after 0.3 s, in a place that is kept for it. */
export const Late = createMotion({
  ms: 400,
  once: true,
  steady: true,
  frames: [{ opacity: 0 }, { opacity: 0 }, { opacity: 0 }, { opacity: 0 }, { opacity: 1 }],
});
