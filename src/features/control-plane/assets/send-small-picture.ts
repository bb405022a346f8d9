import { tellUser } from '../../../../lib/coded-error';
import { fieldsOf, textOr } from '../../../../lib/json';
import { failureCode } from '../clients/model/failure-code';
import { deviceCopy } from '../core/copy/copy';
import { inlineRelaySmallImage } from '../prompts/model/inline-image';
import type { ComposerAttachment } from '../prompts/model/prompt-attachment';
import { S5_STAGING_REF } from '../prompts/model/small-prompt-image';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

export interface SmallPicture {
  /** Names it in its draft. */
  readonly id: string;
  /** Of the pick that it belongs to. */
  readonly batchId: string;
  readonly name: string;
  readonly mime: string;
  readonly bytes: Uint8Array;
  readonly kind: 'image' | 'video';
}

/** What the user has sent shows in the conversation on every road, also where the computer could not show it. */
export const keepSent = (ask: Ask<'assets'>, bytes: Uint8Array) =>
  ask.assets.putLocal(bytes, 'session-image', false).catch(() => undefined);

/** A small picture needs no direct road: it goes in the prompt, and where that has to pass through the cloud, ahead of it. */
export async function sendSmallPicture(
  { calls, captureAssetScope, read }: Core,
  ask: Ask<'assets'>,
  { id, batchId, bytes, ...facts }: SmallPicture,
  signal: AbortSignal,
): Promise<ComposerAttachment> {
  const { attachments: words } = deviceCopy();
  await keepSent(ask, bytes);
  const job = captureAssetScope();
  if (job.road !== 'tunnel') return inlineRelaySmallImage({ id, bytes, ...facts });
  const { accountAccessToken, runtimeConfig } = read();
  if (accountAccessToken === null) throw tellUser(words.smallImageAccountChanged);
  const { name, mime, kind } = facts;
  const reply = fieldsOf(
    job.take(
      await calls.computer
        .uploadStaging(runtimeConfig, accountAccessToken, bytes, name, mime, { batchId, signal })
        .catch((error: unknown) => {
          const { status } = fieldsOf(error);
          if (typeof status !== 'number') throw error;
          throw tellUser(words.smallImageUploadFailed(failureCode(error) ?? String(status)), { cause: error });
        }),
    ),
  );
  const stagingId = `s5:${textOr(reply['stagingId'], '')}`;
  const kept = textOr(reply['mime'], '');
  if (!S5_STAGING_REF.test(stagingId) || reply['size'] !== bytes.length || !kept.startsWith('image/'))
    throw tellUser(words.smallImageReceiptInvalid);
  return { stagingId, name, mime: kept, size: bytes.length, kind, selectionId: id };
}
