// A browser draws whatever lies at a picture's address, a drawing without end too, and then the page stands still, a frame around it or
// not. So the file is read first: of drawings only quick ones are drawn, and always what was read.
import { useEffect, useMemo, useState } from 'react';
import { createSingleFlight } from '../../../../lib/single-flight';
import { harmlessDrawing, safeAskSvg } from '../../../features/control-plane/prompts/model/ask/ask-svg';
import { isQuickSvg } from '../../../features/control-plane/prompts/model/ask/quick-svg';
import { fetchPicture } from '../../../platform/http/fetch-picture.web';
import type { Drawable, PictureWish } from './drawable';
import { pictureFits } from './picture-fits';

interface Found {
  readonly address: string;
  readonly points: number;
  readonly bytes: number;
}

/** Of all pictures from the web that are kept. */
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

/** A browser reads the size of a picture without unpacking it. */
const measure = (address: string, bytes = 0): Promise<Found> =>
  new Promise((resolve, reject) => {
    const picture = new window.Image();
    picture.onload = () => {
      resolve({ address, points: picture.naturalWidth * picture.naturalHeight, bytes });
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

async function read(uri: string, authorization: string | undefined): Promise<Found> {
  const file = await fetchPicture(uri, authorization);
  const drawable = file && (await drawableOf(file));
  if (drawable === null) return refused;
  const address = URL.createObjectURL(drawable);
  return measure(address, drawable.size).catch(() => {
    URL.revokeObjectURL(address);
    return refused;
  });
}

async function findOnce(key: string, uri: string, authorization: string | undefined): Promise<Found> {
  const found = kept.get(key) ?? (await reads.join(key, () => read(uri, authorization)));
  keep(key, found);
  return found;
}

export function useDrawable({ uri, headers, most, isChosen }: PictureWish): Drawable {
  const authorization = headers?.['Authorization'];
  const key = `${authorization ?? ''} ${uri}`;
  const isData = /^data:/i.test(uri);
  const isRead = !isChosen && /^https?:/i.test(uri);
  const dataFits = useMemo(() => isData && pictureFits(uri, most), [isData, uri, most]);
  const [known, setKnown] = useState<{ readonly key: string; readonly found: Found | 'broken' | undefined }>(() => ({
    key,
    found: isRead ? kept.get(key) : undefined,
  }));
  useEffect(() => {
    if (isData) return undefined;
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
  }, [isData, isRead, key, uri, authorization]);
  if (isData) return dataFits ? { address: uri } : 'too-large';
  const { found = null } = known.key === key ? known : {};
  if (found === null || found === 'broken') return found;
  return found.points > most ? 'too-large' : found;
}
