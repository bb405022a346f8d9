// A browser draws whatever lies at a picture's address. An SVG can take it for ever, and the page stands still meanwhile, even with a frame
// around the picture. So the file is read first: an SVG is drawn only when it is quick, and always from what was read. A small file of
// another kind can take half a minute, too: it is unpacked before it comes to the page, which then waits for nothing.
import { useEffect, useMemo, useState } from 'react';
import { wait } from '../../../../lib/clock';
import { MOST_POINTS_ALONE } from '../../../../lib/most-drawn';
import { pictureSize } from '../../../../lib/picture-size';
import { createSingleFlight } from '../../../../lib/single-flight';
import { harmlessDrawing, safeAskSvg } from '../../../features/control-plane/prompts/model/ask/ask-svg';
import { isQuickSvg } from '../../../features/control-plane/prompts/model/ask/quick-svg';
import { clock } from '../../../platform/clock';
import { fetchPicture } from '../../../platform/http/fetch-picture.web';
import type { Drawable, PictureWish } from './drawable';
import { MOVING, pictureFits } from './picture-fits';

interface Found {
  readonly address: string;
  readonly points: number;
  readonly bytes: number;
  /** It took a while to unpack. That is done again each time, since the browser does not keep the result. */
  readonly isSlow?: boolean;
}

const SLOW_MS = 100;

/** Of all pictures from the web, or given as data, that are kept. */
const MOST_BYTES = 64 * 1024 * 1024;

/** The newest last. A list that is scrolled or opened again has its pictures at once. */
const kept = new Map<string, Found>();
const reads = createSingleFlight<string>();

function keep(key: string, found: Found) {
  kept.delete(key);
  kept.set(key, found);
  let bytes = 0;
  for (const [name, one] of [...kept].reverse()) {
    bytes += one.bytes;
    if (bytes <= MOST_BYTES) continue;
    URL.revokeObjectURL(one.address);
    kept.delete(name);
  }
}

export function forgetPictures(): void {
  for (const { address } of kept.values()) URL.revokeObjectURL(address);
  kept.clear();
}

/** A browser unpacks two or three large pictures ahead and refuses more until these are drawn, just as it refuses one that is cut off. */
const AGAIN_MS = 300;
const MOST_TRIES = 10;

async function unpack(picture: HTMLImageElement): Promise<void> {
  for (let tries = 0; tries < MOST_TRIES; tries++) {
    try {
      await picture.decode();
      return;
    } catch {
      await wait(clock, AGAIN_MS);
    }
  }
}

/** A browser reads the size of a picture without unpacking it. */
const measure = (address: string, bytes = 0): Promise<Found> =>
  new Promise((resolve, reject) => {
    const picture = new window.Image();
    picture.onload = () => {
      const began = clock.monotonic();
      const end = () => {
        resolve({ address, points, bytes, isSlow: clock.monotonic() - began > SLOW_MS });
      };
      const points = picture.naturalWidth * picture.naturalHeight;
      if (points > MOST_POINTS_ALONE) end();
      else void unpack(picture).then(end);
    };
    picture.onerror = () => {
      reject(new Error('picture_broken'));
    };
    picture.src = address;
  });

async function drawableOf(file: Blob): Promise<Blob | null> {
  // Without its type nothing is taken for a drawing.
  if (!/^image\/svg/i.test(file.type)) return file.slice();
  const drawing = harmlessDrawing(await file.text());
  return safeAskSvg(drawing) && isQuickSvg(drawing) ? new Blob([drawing], { type: 'image/svg+xml' }) : null;
}

/** Stands for a file that is not worth another look. */
const refused: Found = { address: '', points: Infinity, bytes: 0 };

const isData = (uri: string) => /^data:/i.test(uri);

async function read(uri: string, authorization: string | undefined): Promise<Found> {
  if (isData(uri)) return measure(uri, uri.length);
  const file = await fetchPicture(uri, authorization);
  const drawable = file && (await drawableOf(file));
  if (drawable === null) return refused;
  const address = URL.createObjectURL(drawable);
  try {
    const found = await measure(address, drawable.size);
    const bytes = new Uint8Array(await drawable.arrayBuffer());
    const moves = pictureSize((at, length) => bytes.subarray(at, at + length))?.moves === true;
    return moves ? { ...found, points: found.points * MOVING } : found;
  } catch {
    URL.revokeObjectURL(address);
    return refused;
  }
}

async function findOnce(key: string, uri: string, authorization: string | undefined): Promise<Found> {
  const last = kept.get(key);
  const found = await (last === undefined
    ? reads.join(key, () => read(uri, authorization))
    : last.isSlow === true
      ? measure(last.address, last.bytes).then(() => last)
      : last);
  keep(key, found);
  return found;
}

export function useDrawable({ uri, headers, most, isChosen }: PictureWish): Drawable {
  const authorization = headers?.['Authorization'];
  const key = `${authorization ?? ''} ${uri}`;
  const isRead = isData(uri) || (!isChosen && /^https?:/i.test(uri));
  const mayFit = useMemo(() => !isData(uri) || pictureFits(uri, most), [uri, most]);
  const [known, setKnown] = useState<{ readonly key: string; readonly found: Found | 'broken' | undefined }>(() => {
    const found = isRead ? kept.get(key) : undefined;
    return { key, found: found?.isSlow === true ? undefined : found };
  });
  useEffect(() => {
    if (!mayFit) return undefined;
    let isOver = false;
    const tell = (found: Found | 'broken') => {
      if (!isOver) setKnown((last) => (last.key === key && last.found === found ? last : { key, found }));
    };
    (isRead ? findOnce(key, uri, authorization) : measure(uri)).then(tell, () => {
      tell('broken');
    });
    return () => {
      isOver = true;
    };
  }, [mayFit, isRead, key, uri, authorization]);
  if (!mayFit) return 'too-large';
  const { found = null } = known.key === key ? known : {};
  if (found === null || found === 'broken') return found;
  return found.points > most ? 'too-large' : found;
}
