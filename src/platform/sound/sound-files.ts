import bell from '../../../assets/tones/bell.wav';
import dingDong from '../../../assets/tones/ding-dong.wav';
import droplet from '../../../assets/tones/droplet.wav';
import marimba from '../../../assets/tones/marimba.wav';
import turnDone from '../../../assets/tones/turn-done.wav';
import type { SoundName } from './port';

/** Each platform's own name of the file. */
export const soundFiles: Readonly<Record<SoundName, number | string>> = {
  'ding-dong': dingDong,
  marimba,
  droplet,
  bell,
  'turn-done': turnDone,
};
