import type { Haptics } from './port';

export const haptics: Haptics = {
  async success() {
    // Not every browser has it.
    if ('vibrate' in navigator) navigator.vibrate([40, 60, 40]);
  },
};
