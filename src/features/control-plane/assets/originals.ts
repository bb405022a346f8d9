// Opens a file of an older session when its user asks for it, in the cheapest way that the road allows.
import { tellUser } from '../../../../lib/coded-error';
import { fieldsOf, isWhole, textOr } from '../../../../lib/json';
import { isSha256, sha256Hex } from '../../../../lib/sha256';
import { decodeBase64, encodeBase64 } from '../../../../shared/mobile-net-core/base64';
import { deviceCopy } from '../core/copy/copy';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { chooseWay } from './model/choose-way';
import { refusalText } from './model/way-words';

export interface OriginalFile {
  /** Missing when the computer has kept none. */
  readonly assetId?: string | undefined;
  readonly mime: string;
  readonly size?: number | undefined;
}

/** So many bytes the computer answers at a time. */
const PIECE_BYTES = 24_576;

export function createOriginals(core: Core, ask: Ask<'computer' | 'assets'>) {
  const words = () => deviceCopy().workHistory;
  const lacking = () => tellUser(words().noOriginal, { code: 'no_original' });

  return {
    /** Answers where it lies on the phone, or a small picture as a data URL. Its failures are texts for the user. */
    async openOriginal({ assetId, mime, size: known }: OriginalFile, signal: AbortSignal): Promise<string> {
      if (!isSha256(assetId)) throw lacking();
      const job = core.carrying();
      if ((await ask.assets.probe(assetId)) !== null || job.road === 'lan' || job.road === 'direct')
        return ask.assets.file(assetId, 'history-attachment');
      if (job.road !== 'relay' && job.road !== 'tunnel') throw tellUser(words().offline);

      const question = async (action: string, offset?: number) =>
        fieldsOf(job.take(await ask.computer.read((calls) => calls.openHistoryAttachment(assetId, action, signal, offset))));
      const facts = known === undefined ? await question('metadata') : { size: known, mime };
      const { size } = facts;
      if (!isWhole(size) || size === 0 || facts['mime'] !== mime) throw lacking();
      const choice = chooseWay({ size, isImage: mime.startsWith('image/') }, { road: job.road, images: 0 });
      if ('refused' in choice) throw tellUser(refusalText(choice.refused));
      if (choice.way !== 'small') throw tellUser(deviceCopy().attachments.channelUnavailable);

      const bytes = new Uint8Array(size);
      for (let offset = 0; offset < size; offset += PIECE_BYTES) {
        const piece = await question('small', offset);
        const data = decodeBase64(textOr(piece['data'], ''));
        const isAsked = piece['offset'] === offset && piece['size'] === size && piece['mime'] === mime;
        if (!isAsked || data.length !== Math.min(PIECE_BYTES, size - offset)) throw lacking();
        bytes.set(data, offset);
      }
      if (sha256Hex(bytes) !== assetId) throw lacking();
      return `data:${mime};base64,${encodeBase64(bytes)}`;
    },
  };
}
