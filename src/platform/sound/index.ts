import type { Sound } from './port';
import { soundFiles } from './sound-files';

const beside = {
  playsInSilentMode: true,
  interruptionMode: 'mixWithOthers',
  allowsRecording: false,
  shouldPlayInBackground: false,
  shouldRouteThroughEarpiece: false,
} as const;

export const sound: Sound = {
  async play(name, signal) {
    const { createAudioPlayer, setAudioModeAsync } = await import('expo-audio');
    await setAudioModeAsync(beside);
    const player = createAudioPlayer(soundFiles[name]);
    try {
      const ended = new Promise<void>((resolve) => {
        player.addListener('playbackStatusUpdate', ({ didJustFinish }) => {
          if (didJustFinish) resolve();
        });
        signal.addEventListener(
          'abort',
          () => {
            resolve();
          },
          { once: true },
        );
      });
      await player.seekTo(0);
      player.play();
      await ended;
    } finally {
      player.remove();
      await setAudioModeAsync(beside).catch(() => undefined);
    }
  },
};
