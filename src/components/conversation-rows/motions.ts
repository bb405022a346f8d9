import { createMotion } from '../ui/motion/create-motion';

export const Spinning = createMotion({ ms: 1100, steady: true, frames: [{ rotate: '0deg' }, { rotate: '360deg' }] });
export const Breathing = createMotion({ ms: 1600, frames: [{ opacity: 1 }, { opacity: 0.35 }, { opacity: 1 }] });
export const Blinking = createMotion({ ms: 900, frames: [{ opacity: 1 }, { opacity: 0.25 }, { opacity: 1 }] });
