import type { Haptics } from './port';

/** Not every browser has it, and none does it for a page that nobody has touched yet. */
function vibrate(pattern: number | number[]) {
  if ('vibrate' in navigator && navigator.userActivation.hasBeenActive) navigator.vibrate(pattern);
}

export const haptics: Haptics = {
  async success() {
    vibrate([40, 60, 40]);
  },
  async step() {
    vibrate(10);
  },
};
