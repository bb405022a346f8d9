// A small picture whose prompt passes through the cloud waits there for it.
import { tellUser } from '../../../../lib/coded-error';
import { fieldsOf, textOr } from '../../../../lib/json';
import { isRefusal } from '../../../../lib/write-or-find';
import { failureCode } from '../clients/model/failure-code';
import { deviceCopy } from '../core/copy/copy';
import { placeNamed } from '../prompts/model/file-place';
import type { Core } from '../runtime/core';

interface SmallPicture {
  readonly name: string;
  readonly mime: string;
  readonly bytes: Uint8Array;
  /** Shared by the pictures of one pick. */
  readonly batchId: string;
}

/** Answers the name by which a prompt finds it there; null when the cloud has not answered, or the phone has found another road. */
export async function leaveInCloud(
  { calls, captureAssetScope, read }: Core,
  { name, mime, bytes, batchId }: SmallPicture,
  signal: AbortSignal,
): Promise<string | null> {
  const { attachments: words } = deviceCopy();
  const job = captureAssetScope();
  const { accountAccessToken, runtimeConfig } = read();
  if (accountAccessToken === null) throw tellUser(words.smallImageAccountChanged);
  const reply = await calls.computer
    .uploadStaging(runtimeConfig, accountAccessToken, bytes, name, mime, { batchId, signal })
    .catch((error: unknown) => {
      signal.throwIfAborted();
      if (isRefusal(error))
        throw tellUser(words.smallImageUploadFailed(failureCode(error) ?? String(fieldsOf(error)['status'])), { cause: error });
      return null;
    });
  if (reply === null || !job.isCurrent()) return null;
  const { stagingId, size, mime: kept } = fieldsOf(reply);
  const left = `s5:${textOr(stagingId, '')}`;
  if (placeNamed(left) !== 'cloud' || size !== bytes.length || !textOr(kept, '').startsWith('image/'))
    throw tellUser(words.smallImageReceiptInvalid);
  return left;
}
