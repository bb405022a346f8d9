import type { Sound } from './port';
import { soundFiles } from './sound-files';

const beside = {
  playsInSilentMode: true,
  interruptionMode: 'mixWithOthers',
  allowsRecording: false,
  shouldPlayInBackground: false,
  shouldRouteThroughEarpiece: false,
} as const;

/** Told once: an older phone switches its loudspeaker on each time, also in a call. */
let modeIsSet = false;

export const sound: Sound = {
  async play(name, signal) {
    const { createAudioPlayer, setAudioModeAsync } = await import('expo-audio');
    if (!modeIsSet) await setAudioModeAsync(beside);
    modeIsSet = true;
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
      // Until then it answers the buttons of the user's headphones.
      player.release();
    }
  },
};
