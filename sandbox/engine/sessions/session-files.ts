// The files that were sent with messages: a phone that aligned with the history asks for their bytes when the user wants them.
import { fieldsOf, present, textOr } from '../../../lib/json';
import type { MobilePart } from '../../../shared/agent-contract/mobile-sync/view';
import type { KeptFile } from '../../cloud/parcels';
import { json, Refusal } from '../../wire/reply';
import type { Handler } from '../../wire/routes';
import type { Assets } from '../assets';
import { fileIn } from './prompt-files';

const PIECE = 24_576;

/** A part of a message as the history tells it: a file by the name of its content, anything else as it is. */
export function describeFile(part: MobilePart, assets: Assets): object {
  const { id, kind } = part;
  if (kind !== 'image' && kind !== 'attachment') return part;
  const { url, name, assetId, mime, size } = fieldsOf(part[kind]);
  const file = fileIn(textOr(url, ''));
  const facts = file === undefined ? { assetId, mime, size } : { assetId: assets.keep(file), mime: file.mime, size: file.bytes.length };
  return { id, kind, ...facts, ...present({ name: textOr(name, undefined) }) };
}

type Lend = (file: KeptFile, onlyTrial: boolean) => string;

export function sessionFiles(assets: Assets, lend: Lend, push: (file: KeptFile) => string | undefined): Readonly<Record<string, Handler>> {
  /** What is on its way to the paid pool, and what lies there. */
  const lent = new Map<string, string | null>();
  const toPool = (assetId: string, onlyTrial: boolean) => {
    const known = lent.get(assetId);
    if (known === undefined) {
      lent.set(assetId, null);
      return json({ pending: true });
    }
    const transferId = known ?? lend(assets.find(assetId), onlyTrial);
    lent.set(assetId, transferId);
    return json({ transferId });
  };
  return {
    'POST /agent/mobile/history-attachment': ({ input, text }) => {
      const { bytes, mime } = assets.find(text('assetId'));
      const size = bytes.length;
      const action = text('action');
      if (action === 'metadata') return json({ size, mime });
      if (action === 'heavy-experience' || action === 'heavy-confirmed') return toPool(text('assetId'), action === 'heavy-experience');
      const reservationId = action === 'medium' ? push(assets.find(text('assetId'))) : undefined;
      if (reservationId !== undefined) return json({ reservationId });
      // What is too large for small pieces goes through a relay, and nobody has paid for one here.
      if (action !== 'small') throw new Refusal(json({ error: 'relay_quota' }, 429));
      const offset = Number(input['offset'] ?? 0);
      return json({ offset, size, mime, data: Buffer.from(bytes.subarray(offset, offset + PIECE)).toString('base64') });
    },
  };
}
