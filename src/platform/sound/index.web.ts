import type { Sound } from './port';
import { soundFiles } from './sound-files';

export const sound: Sound = {
  async play(name, signal) {
    const audio = new Audio(String(soundFiles[name]));
    const over = new Promise<void>((resolve) => {
      const end = () => {
        resolve();
      };
      audio.addEventListener('ended', end);
      audio.addEventListener('error', end);
      signal.addEventListener('abort', end);
    });
    // Refused until the user has touched the page.
    await audio.play();
    await over;
    audio.pause();
  },
};
