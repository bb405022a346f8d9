// How a card comes in front of a page, in a modal that does not move.
import { createMotion } from './create-motion';

/** The ground around it. */
export const Dimming = createMotion({ ms: 180, once: true, frames: [{ opacity: 0 }, { opacity: 1 }] });

/** The card: sooner, so that nobody reads two texts at the same place. */
export const Appearing = createMotion({ ms: 90, once: true, frames: [{ opacity: 0 }, { opacity: 1 }] });
