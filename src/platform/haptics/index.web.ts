import type { Haptics } from './port';

/** Not every browser has it. */
function vibrate(pattern: number | number[]) {
  if ('vibrate' in navigator) navigator.vibrate(pattern);
}

export const haptics: Haptics = {
  async success() {
    vibrate([40, 60, 40]);
  },
  async step() {
    vibrate(10);
  },
};
