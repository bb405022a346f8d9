// What a picture is made of, whatever holds it: its own address, or a file of the phone.
import { tellUser } from '../../../lib/coded-error';
import { decodeBase64 } from '../../../shared/mobile-net-core/base64';
import { largeFiles } from '../../platform/large-files';
import { pictureTexts as texts } from './texts';

export interface Shown {
  readonly uri: string;
  /** The markup, if it is an SVG. Image views never get one: some cannot draw it, and in others a short one can block the whole app. */
  readonly svg?: string;
}

/** More than a drawing may have to be drawn. */
const MOST_DRAWING_BYTES = 131_072;

export const isDrawing = (mime: string): boolean => /^\s*image\/svg/i.test(mime);

const isData = (uri: string) => /^data:/i.test(uri);
/** A browser reads an address without these. */
const headerOf = (uri: string) => uri.slice('data:'.length, uri.indexOf(',')).replace(/[\t\n\r]/g, '');

export function fromData(uri: string, mime: string): { readonly bytes: Uint8Array; readonly type: string } {
  const header = headerOf(uri);
  const payload = uri.slice(uri.indexOf(',') + 1);
  const type = header.split(';')[0] || mime;
  if (!/;\s*base64/i.test(header)) return { bytes: new TextEncoder().encode(decodeURIComponent(payload)), type };
  try {
    return { bytes: decodeBase64(payload), type };
  } catch (cause) {
    throw tellUser(texts.badData, { cause });
  }
}

/** The drawing that an address holds itself; undefined for any other picture. */
export function drawingIn(uri: string): string | undefined {
  if (!isData(uri) || !isDrawing(headerOf(uri))) return undefined;
  try {
    return new TextDecoder().decode(fromData(uri, '').bytes);
  } catch {
    return '';
  }
}

/** `uri`: one of the phone's large files, or a picture as data. */
export async function showFile(uri: string, mime: string): Promise<Shown> {
  if (isData(uri)) return { uri };
  if (!isDrawing(mime)) return { uri: await largeFiles.address(uri, mime) };
  return { uri, svg: new TextDecoder().decode(await largeFiles.read(uri, 0, MOST_DRAWING_BYTES + 1)) };
}
