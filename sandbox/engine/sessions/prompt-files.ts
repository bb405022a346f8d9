// The files that come with a prompt, as parts of its message: each is on the computer by then, under its content's name.
import { fieldsOf, present, textOr, type JsonRecord } from '../../../lib/json';
import type { MobilePart } from '../../../shared/agent-contract/mobile-sync/view';
import type { KeptFile } from '../../cloud/parcels';
import { json, Refusal } from '../../wire/reply';
import type { Assets } from '../assets';
import { imageRecord } from '../pictures';

/** What an address of the kind "data:" holds. */
export function fileIn(address: string): KeptFile | undefined {
  const [, mime = '', base64, data = ''] = /^data:([^;,]*)(?:;charset=[^;,]*)?(;base64)?,(.*)$/s.exec(address) ?? [];
  if (data === '') return undefined;
  return { mime, bytes: base64 === undefined ? Buffer.from(decodeURIComponent(data)) : Buffer.from(data, 'base64') };
}

export function promptFiles(attachments: readonly unknown[], assets: Assets): readonly MobilePart[] {
  return attachments.map((attachment, at) => {
    const { stagingRef, url, name }: JsonRecord = fieldsOf(attachment);
    const found = fileIn(textOr(url, '')) ?? assets.staged(textOr(stagingRef, ''));
    if (found === undefined) throw new Refusal(json({ error: { code: 'staging.not_found' } }, 404));
    const file: KeptFile = { ...present({ name: textOr(name, undefined) }), ...found };
    const assetId = assets.keep(file);
    const id = `p_${at + 1}`;
    if (file.mime.startsWith('image/')) return { id, kind: 'image', image: imageRecord(file, assetId) };
    return { id, kind: 'attachment', attachment: { name: file.name ?? '附件', mime: file.mime, size: file.bytes.length, assetId } };
  });
}
