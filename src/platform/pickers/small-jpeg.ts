import type { PickedFile, Pickers } from './port';

/** So small a picture goes on every road. */
const IMAGE_TARGET_MAX_BYTES = 200_000;

const TRIES = [
  { longEdge: 2048, quality: 0.8 },
  { longEdge: 1600, quality: 0.65 },
  { longEdge: 1280, quality: 0.55 },
  { longEdge: 1024, quality: 0.45 },
] as const;

/** `otherwise`: how one is called that has no name. */
export const jpegName = (name: string, otherwise: string): string => `${name.replace(/\.[^.]*$/, '') || otherwise}.jpg`;

/** The first of up to four pictures that is small enough, else the smallest. Each is made from the original. */
export async function smallJpeg(pickers: Pick<Pickers, 'toJpeg' | 'discard'>, picture: PickedFile): Promise<PickedFile> {
  let best: PickedFile | undefined;
  for (const options of TRIES) {
    const next = await pickers.toJpeg(picture, options);
    const isBetter = best === undefined || next.size < best.size;
    const worse = isBetter ? best : next;
    if (isBetter) best = next;
    if (worse !== undefined) await pickers.discard(worse);
    if (next.size <= IMAGE_TARGET_MAX_BYTES) break;
  }
  if (best === undefined) throw new Error('no picture was made');
  return best;
}
