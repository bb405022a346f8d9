import type { PickedFile } from '../../platform/pickers/port';
import { attachTexts as texts } from './texts';

const short = (value: number) => value.toFixed(1).replace(/\.0$/, '');

/** The line of text that stands for a video: only its first picture travels. */
export function buildVideoNote({ name, seconds, size }: Pick<PickedFile, 'name' | 'seconds' | 'size'>): string {
  const details = [
    ...(seconds === undefined ? [] : [texts.seconds(short(seconds))]),
    ...(size === 0 ? [] : [texts.megabytes(short(size / 1_048_576))]),
  ];
  return texts.video(name.trim() || texts.unnamedVideo, details);
}
