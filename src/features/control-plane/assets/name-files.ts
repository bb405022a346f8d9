// What a saved prompt calls its files when it goes. The road may be another one since they were brought, and whoever had them may have
// started anew; the phone keeps a copy of each until the prompt has arrived.
import { tellUser } from '../../../../lib/coded-error';
import { carriesFiles } from '../connection/model/road-for-files';
import { deviceCopy } from '../core/copy/copy';
import { placeOf } from '../prompts/model/file-place';
import { inlineRelaySmallImage } from '../prompts/model/inline-image';
import type { OutboxComposerMetadata } from '../prompts/model/outbox-composer';
import type { OutboxEntry } from '../prompts/model/outbox-entry';
import { type AttachmentLease, type PromptAttachment, toPromptAttachment } from '../prompts/model/prompt-attachment';
import { isSmallPicture, SMALL_IMAGE_MAX_BYTES, smallPromptImageFact } from '../prompts/model/small-prompt-image';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { keepSent } from './keep-sent';
import { refusalText } from './model/way-words';
import { stageMediumRelayAttachment } from './stage-medium-relay-attachment';

type Kept = OutboxComposerMetadata['attachments'][number] & { readonly localRef: AttachmentLease };

export function createNameFiles(core: Core, ask: Ask<'reach' | 'assets' | 'pool' | 'allowance'>) {
  const { captureAssetScope, deps } = core;
  const { drafts, platform } = deps;

  const inside = async ({ localRef, name, mime, size, kind }: Kept): Promise<PromptAttachment> => {
    const { uri, leaseId } = await drafts.resolveDraftAttachmentBytes(localRef, false);
    const bytes = await platform.largeFiles.read(uri, 0, size);
    await keepSent(ask, bytes);
    return toPromptAttachment(inlineRelaySmallImage({ id: leaseId, name, mime, bytes, kind }));
  };

  /** Nobody is asked for money: the paid pool brings it as long as it has it. */
  const bringAgain = async ({ localRef, name, mime, size }: Kept, signal: AbortSignal): Promise<string> => {
    const { road } = captureAssetScope();
    const { uri, sha256, leaseId } = await drafts.resolveDraftAttachmentBytes(localRef, false);
    const file = { uri, name, mime, size, sha256 };
    if (road === 'lan' || road === 'direct') return (await ask.assets.uploadPicked(file, { signal, forceNewStaging: true })).stagingRef;
    if (road === 'relay' && size > SMALL_IMAGE_MAX_BYTES) {
      const bytes = await platform.largeFiles.read(uri, 0, size);
      return stageMediumRelayAttachment(core, ask, { name, mime, sha256, bytes }, signal, () => undefined);
    }
    if (!(await ask.pool.holds(sha256, signal))) throw tellUser(deviceCopy().attachments.channelUnavailable);
    const confirm = () => Promise.resolve(false);
    return `relay:${await ask.pool.continueAttachment({ file, reservationId: leaseId, requireInitialConsent: false, confirm, signal })}`;
  };

  /** Fails with the reason when the prompt cannot go like this. `isForgotten`: whoever had its files does not know them any more. */
  return async function nameFiles(
    { attachments = [], composer }: Pick<OutboxEntry, 'attachments' | 'composer'>,
    signal: AbortSignal,
    isForgotten = false,
  ): Promise<readonly PromptAttachment[]> {
    if (attachments.length === 0) return attachments;
    if (!carriesFiles(captureAssetScope().road)) await ask.reach.settled(signal);
    const { road } = captureAssetScope();
    const files = attachments.map((sent, at) => {
      const file = composer?.attachments[at];
      const kept = file?.localRef === undefined ? undefined : { ...file, localRef: file.localRef };
      const isSmall = smallPromptImageFact(sent) !== null || (kept !== undefined && isSmallPicture(kept));
      return { sent, kept, isSmall, isOnlyThere: placeOf(sent) === 'cloud' && kept === undefined };
    });
    const goesToCloud = files.every(({ isSmall }) => isSmall) && (road === 'tunnel' || files.some(({ isOnlyThere }) => isOnlyThere));
    const isDirect = road === 'lan' || road === 'direct';
    /** Where a prompt finds nothing now. */
    const refusals = {
      phone: 'gone',
      prompt: undefined,
      relay: undefined,
      cloud: goesToCloud ? undefined : 'mixed',
      computer: isDirect && !goesToCloud ? undefined : carriesFiles(road) ? 'channel' : road,
    } as const;
    return Promise.all(
      files.map(async ({ sent, kept }) => {
        const place = placeOf(sent);
        const refusal = place === undefined ? 'unknown' : refusals[place];
        // The bytes of a small picture go in the prompt itself, which does not tell its name.
        if (kept !== undefined && isSmallPicture(kept) && (refusal !== undefined || (isForgotten && !isDirect))) return inside(kept);
        if (refusal !== undefined) throw tellUser(refusalText(refusal));
        if (!isForgotten || place === 'prompt') return sent;
        if (kept === undefined) throw tellUser(refusalText('gone'));
        return { stagingRef: await bringAgain(kept, signal) };
      }),
    );
  };
}
