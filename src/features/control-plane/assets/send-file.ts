// Brings a file of the phone to the computer, in parts of which the next is made ready while one travels. The computer says how much
// it has of an upload, so one that was cut off goes on there.
import { codedError, tellUser } from '../../../../lib/coded-error';
import { fieldsOf, isWhole, textOr } from '../../../../lib/json';
import { lastingRead } from '../../../../lib/lasting-read';
import { isSha256 } from '../../../../lib/sha256';
import { failureCode } from '../clients/model/failure-code';
import { deviceCopy } from '../core/copy/copy';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import type { Carrier, ReadyPart } from './carrier';
import type { Shelf, Staged } from './shelf';

export interface FileToSend {
  /** Among the large files, where nobody changes it. */
  readonly uri: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
  readonly sha256: string;
}

interface Sending {
  readonly shelf: Shelf;
  readonly carrier: Carrier;
  readonly job: ReturnType<Core['captureAssetScope']>;
  /** Of the computer, for which uploads are remembered. */
  readonly owner: string;
  /** Even if the computer has had the same file: it may have forgotten what it was for. */
  readonly forceNewStaging: boolean;
  /** Whether the computer makes it an asset, with an id of its own. Else it only waits there to be used. */
  readonly promote: boolean;
  readonly onSent: (bytes: number) => void;
}

export async function sendFile(
  file: FileToSend,
  { shelf, carrier, job, owner, forceNewStaging, promote, onSent }: Sending,
  ask: Ask<'computer'>,
): Promise<Staged> {
  const { computer } = ask;
  const { uri, name, mime, size, sha256 } = file;
  const key = JSON.stringify([owner, uri]);
  const found = job.take(await shelf.upload(key));
  const known = found?.name === name && found.sha256 === sha256 ? found : null;

  const isStillThere = async ({ assetId }: Staged) => {
    try {
      job.take(await computer.read((calls) => calls.mintAssetUrl(assetId, 'session-attach', job.signal)));
      return true;
    } catch (error) {
      if (failureCode(job.caught(error)) === 'asset.not_found' || fieldsOf(error)['status'] === 404) return false;
      throw error;
    }
  };
  if (known?.staged !== undefined && !forceNewStaging && (await isStillThere(known.staged))) return known.staged;

  /** How much the computer has; null when it does not know the upload. */
  const receivedOf = async (uploadId: string): Promise<number | null> => {
    const ended = () => !job.isCurrent();
    const status = fieldsOf(
      job.take(await lastingRead(() => computer.read((calls) => calls.assetUploadStatus(uploadId, job.signal)), ended)),
    );
    return status['size'] === size && isWhole(status['received']) && status['received'] <= size ? status['received'] : null;
  };
  const begin = async () => {
    const reply = fieldsOf(job.take(await computer.read((calls) => calls.assetUploadInit(name, mime, size, job.signal))));
    const uploadId = textOr(reply['uploadId'], '');
    if (uploadId === '') throw codedError('asset_upload_failed');
    await shelf.keepUpload(key, { uploadId, name, sha256 });
    return uploadId;
  };

  const unfinished = known !== null && known.staged === undefined ? known.uploadId : null;
  const received = unfinished === null ? null : await receivedOf(unfinished);
  const uploadId = unfinished === null || received === null ? await begin() : unfinished;

  const prepare = async (offset: number): Promise<ReadyPart | null> =>
    offset < size ? carrier.prepare(uri, offset, Math.min(carrier.upBytes, size - offset)) : null;
  let offset = received ?? 0;
  onSent(offset);
  let next = prepare(offset);
  try {
    for (let part = await next; part !== null; part = await next) {
      const from = offset;
      offset = Math.min(size, from + carrier.upBytes);
      next = prepare(offset);
      next.catch(() => undefined);
      try {
        await part.send(uploadId, (bytes) => {
          onSent(Math.min(offset, from + bytes));
        });
      } finally {
        await part.discard();
      }
      job.take(undefined);
      onSent(offset);
    }
  } catch (error) {
    await next.then(
      (part) => part?.discard(),
      () => undefined,
    );
    throw error;
  }

  const reply = fieldsOf(job.take(await computer.read((calls) => calls.assetUploadComplete(uploadId, promote, job.signal))));
  const staged = { stagingRef: textOr(reply['stagingRef'], ''), assetId: promote ? textOr(reply['assetId'], '') : sha256 };
  if (staged.stagingRef === '' || !isSha256(staged.assetId))
    throw tellUser('PC未返回有效资产引用，请升级后重试', { code: 'not_available_unsupported' });
  if (staged.assetId !== sha256) throw tellUser(deviceCopy().attachments.sourceChanged, { code: 'source_changed' });
  await shelf.keepUpload(key, { uploadId, name, sha256, staged });
  return staged;
}
