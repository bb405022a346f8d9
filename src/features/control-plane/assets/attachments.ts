// Brings the files of a draft to the computer before its prompt goes. A file has one run at a time, which ends with the last who
// waits for it; what was cut off goes on with the next one.
import { isAbort, tellUser } from '../../../../lib/coded-error';
import { createSingleFlight } from '../../../../lib/single-flight';
import { failureCode } from '../clients/model/failure-code';
import type { RoadForFiles } from '../connection/model/road-for-files';
import { deviceCopy } from '../core/copy/copy';
import { failureText } from '../core/failure-text';
import { pcIdentityOf } from '../core/owner-keys';
import { DraftIntegrityError } from '../prompts/model/draft-integrity-error';
import type { ComposerAttachment } from '../prompts/model/prompt-attachment';
import { isStagingRef, MEDIUM_RELAY_STAGING_REF, SMALL_IMAGE_MAX_BYTES } from '../prompts/model/small-prompt-image';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { MediumRelayUploadInterrupted } from './allowance';
import { admitChatAttachment, type FileFacts, type Way } from './model/admit-chat-attachment';
import { relayLackText, relayLimitText } from './model/relay-facts';
import { directRefusal, refusalText } from './model/way-words';
import { keepSent, sendSmallPicture, type SmallPicture } from './send-small-picture';
import { stageMediumRelayAttachment } from './stage-medium-relay-attachment';

type ConfirmHeavy = Parameters<Ask<'pool'>['pool']['continueAttachment']>[0]['confirm'];

interface StageOptions {
  readonly signal?: AbortSignal;
  /** From 0 to 1. Who joins a run that is under way hears nothing. */
  readonly onProgress?: (share: number) => void;
  /** Asks whether the file may go through the paid pool. Whoever joins a run is not asked again. */
  readonly confirm?: ConfirmHeavy;
  /** Writes into the draft that a relay has dropped the file: from then on the paid pool takes it. */
  readonly remember?: (attachment: ComposerAttachment) => Promise<unknown>;
  /** The paid pool has brought it. */
  readonly onPaid?: () => void;
}

interface Run extends Required<Omit<StageOptions, 'confirm'>> {
  readonly confirm: ConfirmHeavy | undefined;
}

/** The user does not want to pay: see `continueHeavyAttachment`. */
const DECLINED = 'heavy_declined';

const isSmallPicture = ({ kind, size }: ComposerAttachment) => kind !== 'file' && size <= SMALL_IMAGE_MAX_BYTES;
const isThere = ({ submitted, localRef, stagingId, needsRestage }: ComposerAttachment) =>
  submitted === true || localRef === undefined || (stagingId !== '' && (needsRestage !== true || MEDIUM_RELAY_STAGING_REF.test(stagingId)));

export function createAttachments(core: Core, ask: Ask<'reach' | 'assets' | 'pool' | 'allowance'>) {
  const { cacheOwner, clock, deps, read } = core;
  const runs = createSingleFlight<string>({ abortWhenLeft: true });
  const words = () => deviceCopy().attachments;

  const checkOwner = (ownerKey: string) => {
    const owner = cacheOwner();
    if (owner === null || pcIdentityOf(owner) !== pcIdentityOf(ownerKey)) throw new DraftIntegrityError('draft_attachment_owner');
  };

  const bring = async (attachment: ComposerAttachment, ownerKey: string, { signal, onProgress, confirm, remember, onPaid }: Run) => {
    const { localRef, name, mime, size, kind, needsRestage = false } = attachment;
    if (localRef === undefined) return attachment;
    const copy = await deps.drafts.resolveDraftAttachmentBytes(localRef, false).catch((cause: unknown) => {
      // Another page of the browser has sent it or taken it out.
      throw tellUser(words().sourceChanged, { code: 'draft_attachment_missing_or_changed', cause });
    });
    checkOwner(ownerKey);
    const choice = admitChatAttachment({ size, isImage: kind !== 'file' }, { road: core.captureAssetScope().road, smallImageCount: 0 });
    const onSent = (bytes: number) => {
      onProgress(size === 0 ? 0 : bytes / size);
    };
    const file = { uri: copy.uri, name, mime, size, sha256: copy.sha256 };
    /** So named its prompt takes every road, and nobody pays for the file again. */
    const throughPool = async (dropped: string | undefined) => {
      if (confirm === undefined) throw tellUser(words().quotaReleasePending);
      const reservationId = dropped ?? localRef.leaseId;
      const requireInitialConsent = dropped === undefined;
      const stagingRef = await ask.pool.continueAttachment({ file, reservationId, requireInitialConsent, confirm, signal, onSent });
      checkOwner(ownerKey);
      onPaid();
      return { ...attachment, localRef: copy, stagingId: `relay:${stagingRef}`, needsRestage: false };
    };
    const { relayReservationId } = attachment;
    if (relayReservationId !== undefined) {
      // The allowance goes back before anybody is charged.
      if (!(await ask.allowance.release(relayReservationId))) throw tellUser(words().quotaReleasePending);
      return throughPool(relayReservationId);
    }
    if ('way' in choice && choice.way === 'relay') {
      const bytes = await deps.platform.largeFiles.read(copy.uri, 0, size);
      try {
        const stagingId = await stageMediumRelayAttachment(core, ask, { name, mime, sha256: copy.sha256, bytes }, signal, onSent);
        checkOwner(ownerKey);
        return { ...attachment, localRef: copy, stagingId, needsRestage: false };
      } catch (error) {
        if (!(error instanceof MediumRelayUploadInterrupted) || signal.aborted) throw error;
        await remember({ ...attachment, localRef: copy, relayReservationId: error.reservationId });
        if (!error.released) throw tellUser(words().quotaReleasePending, { cause: error });
        return throughPool(error.reservationId);
      }
    }
    if ('way' in choice && choice.way === 'pool' && kind === 'file') {
      if (size > SMALL_IMAGE_MAX_BYTES) throw tellUser(words().channelUnavailable);
      return throughPool(undefined);
    }
    if ('way' in choice && choice.way === 'small' && kind !== 'file') {
      const bytes = await deps.platform.largeFiles.read(copy.uri, 0, size);
      const picture = await sendSmallPicture(
        core,
        ask,
        { id: localRef.leaseId, batchId: localRef.leaseId, name, mime, bytes, kind },
        signal,
      );
      checkOwner(ownerKey);
      return { ...attachment, ...picture, localRef: copy, needsRestage: false };
    }
    const { stagingRef, assetId } = await ask.assets.uploadPicked(file, { signal, forceNewStaging: needsRestage, onSent });
    checkOwner(ownerKey);
    if (isSmallPicture(attachment)) await keepSent(ask, await deps.platform.largeFiles.read(copy.uri, 0, size));
    return { ...attachment, localRef: copy, stagingId: stagingRef, assetId, needsRestage: false };
  };

  /** Which way each of them goes now; fails with the reason when one cannot go. `images`: those that the prompt holds already. */
  const admitChatAttachments = (files: readonly FileFacts[], images = 0): readonly Way[] => {
    const { road } = core.captureAssetScope();
    const facts = ask.allowance.getRelayQuotaFacts();
    const congested = facts?.congestion !== undefined;
    let before = images;
    return files.map((file) => {
      const choice = admitChatAttachment(file, { road, smallImageCount: before, congested });
      if ('refused' in choice)
        throw tellUser(
          choice.refused === 'congested' && facts !== null ? relayLimitText(facts, clock.wall()) : refusalText(choice.refused),
        );
      if (file.isImage) before++;
      return choice.way;
    });
  };

  return {
    sendSmallPicture: (picture: SmallPicture, signal: AbortSignal) => sendSmallPicture(core, ask, picture, signal),

    /** The road that a file would take. After another app was in front the phone looks for it anew, which is waited for. */
    async roadForFiles(signal: AbortSignal): Promise<RoadForFiles> {
      await ask.reach.settled(signal);
      return core.captureAssetScope().road;
    },

    admitChatAttachments,

    /** The same for all files of a prompt, which share what the relay still carries today. */
    admitPrompt(files: readonly FileFacts[]): void {
      const ways = admitChatAttachments(files);
      const relayed = files.flatMap(({ size }, at) => (ways[at] === 'relay' ? [size] : []));
      if (relayed.length === 0) return;
      const facts = ask.allowance.getRelayQuotaFacts();
      if (facts === null) {
        // For the next try: not every page keeps them fresh.
        void ask.allowance.refreshRelayQuota();
        throw tellUser(words().quotaUnknown);
      }
      const lack = relayLackText(facts, relayed, clock.wall());
      if (lack !== undefined) throw tellUser(lack);
    },

    /** Answers the attachment with what names it in a prompt. The draft is the caller's to change. */
    async stageUnsentDraftAttachment(
      attachment: ComposerAttachment,
      ownerKey: string,
      options: StageOptions = {},
    ): Promise<ComposerAttachment> {
      const nothing = () => undefined;
      const { signal, onProgress = nothing, confirm, remember = () => Promise.resolve(), onPaid = nothing } = options;
      const { localRef } = attachment;
      if (localRef !== undefined && localRef.ownerKey !== ownerKey) throw new DraftIntegrityError('draft_attachment_owner');
      const refusal = isStagingRef(attachment.stagingId) ? directRefusal(core.captureAssetScope().road, read().networkType) : undefined;
      // A prompt that others carry can name no file on the computer, but a small picture goes in it.
      const goesInside = refusal !== undefined && attachment.submitted !== true && isSmallPicture(attachment);
      if (localRef === undefined || (isThere(attachment) && !goesInside)) {
        if (refusal !== undefined) throw tellUser(refusal);
        return attachment;
      }
      try {
        return await runs.join(
          localRef.leaseId,
          (left) => bring(attachment, ownerKey, { signal: left, onProgress, confirm, remember, onPaid }),
          signal,
        );
      } catch (error) {
        // Only whoever has left, or wants no more of it, wants to hear nothing.
        if (isAbort(error) && (signal?.aborted === true || failureCode(error) === DECLINED)) throw error;
        throw tellUser(failureText(error, words().routeChanged), { cause: error, ...codeOf(error) });
      }
    },

    /**
     * Brings files there once more that the computer no longer knows: it starts anew now and then. Answers under which names it has
     * them now, null for those that it was not asked about.
     */
    async stageAgain(attachments: readonly ComposerAttachment[], signal: AbortSignal): Promise<readonly (string | null)[]> {
      const names: (string | null)[] = [];
      for (const { localRef, stagingId, name, mime, size } of attachments) {
        const isRelayed = MEDIUM_RELAY_STAGING_REF.test(stagingId);
        if (localRef === undefined || !(isRelayed || isStagingRef(stagingId))) {
          names.push(null);
          continue;
        }
        const { uri, sha256 } = await deps.drafts.resolveDraftAttachmentBytes(localRef, false);
        const file = { uri, name, mime, size, sha256 };
        const isFromPool = isRelayed && size <= SMALL_IMAGE_MAX_BYTES;
        if (isRelayed && !isFromPool && core.captureAssetScope().road === 'relay') {
          const bytes = await deps.platform.largeFiles.read(uri, 0, size);
          names.push(await stageMediumRelayAttachment(core, ask, { name, mime, sha256, bytes }, signal, () => undefined));
          continue;
        }
        // Paid for as long as the pool has it.
        if (isFromPool && !(await ask.pool.holds(sha256, signal))) throw tellUser(words().sourceChanged);
        const again = {
          file,
          reservationId: localRef.leaseId,
          requireInitialConsent: false,
          confirm: () => Promise.resolve(false),
          signal,
        };
        const stagingRef = isFromPool
          ? `relay:${await ask.pool.continueAttachment(again)}`
          : (await ask.assets.uploadPicked(file, { signal, forceNewStaging: true })).stagingRef;
        names.push(stagingRef);
      }
      return names;
    },
  };
}

function codeOf(error: unknown): { readonly code?: string } {
  const code = failureCode(error);
  return code === undefined ? {} : { code };
}
