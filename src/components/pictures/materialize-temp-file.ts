// A copy of a picture that can be kept or given to others.
import { tellUser } from '../../../lib/coded-error';
import { clock } from '../../platform/clock';
import { http } from '../../platform/http';
import type { HandedFile } from '../../platform/sharing/port';
import { tempFileName, imageMaterializationType } from './image-materialization-type';
import { fromData } from './picture-data';
import { pictureTexts as texts } from './texts';

export interface PictureSource {
  readonly uri: string;
  readonly name: string;
  readonly mime?: string | undefined;
  /** The computer has it under this name. */
  readonly assetId?: string | undefined;
}

interface Loaded {
  readonly bytes: Uint8Array;
  readonly type: string;
}

async function fromWeb(url: string, mime: string): Promise<Loaded> {
  // A browser shows pictures of sites that it does not let anybody read.
  const reply = await http.request({ url, method: 'GET' }).catch((cause: unknown) => {
    throw tellUser(texts.foreign, { cause });
  });
  if (reply.status < 200 || reply.status > 299) throw tellUser(texts.unreadable(reply.status));
  return { bytes: await reply.bytes(), type: reply.headers['content-type'] ?? mime };
}

/** `fetchAsset` answers where the computer's file lies on the phone. */
export async function materializeTempFile(source: PictureSource, fetchAsset: (id: string) => Promise<string>): Promise<HandedFile> {
  const { uri, name, mime = '', assetId } = source;
  if (assetId !== undefined) {
    const { mimeType, ending } = imageMaterializationType(mime);
    return { name: tempFileName(name, ending, clock.wall()), mimeType, content: await fetchAsset(assetId) };
  }
  const { bytes, type } = /^data:[^,]*,/i.test(uri) ? fromData(uri, mime) : await fromWeb(uri, mime);
  const { mimeType, ending } = imageMaterializationType(type, bytes);
  return { name: tempFileName(name, ending, clock.wall()), mimeType, content: bytes };
}
