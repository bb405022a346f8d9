// Brings the files of a draft to the computer before its prompt goes. A file has one run at a time, which ends with the last who
// waits for it; what was cut off goes on with the next one.
import { abortError, isAbort, tellUser } from '../../../../lib/coded-error';
import { createSingleFlight } from '../../../../lib/single-flight';
import { failureCode } from '../clients/model/failure-code';
import { deviceCopy } from '../core/copy/copy';
import { failureText } from '../core/failure-text';
import { pcIdentityOf } from '../core/owner-keys';
import { DraftIntegrityError } from '../prompts/model/draft-integrity-error';
import type { AttachmentLease, ComposerAttachment } from '../prompts/model/prompt-attachment';
import { isSmallPicture } from '../prompts/model/small-prompt-image';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { createAdmitFiles } from './admit-files';
import { MediumRelayUploadInterrupted } from './allowance';
import { keepSent } from './keep-sent';
import { leaveInCloud } from './leave-in-cloud';
import { createNameFiles } from './name-files';
import { stageMediumRelayAttachment } from './stage-medium-relay-attachment';

type ConfirmHeavy = Parameters<Ask<'pool'>['pool']['continueAttachment']>[0]['confirm'];

interface StageOptions {
  readonly signal?: AbortSignal;
  /** From 0 to 1. Only the caller that began the run hears it. */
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

/** The user does not want to pay (see `continueHeavyAttachment`), or has signed out or gone to another computer. */
const GIVEN_UP: readonly unknown[] = ['heavy_declined', 'draft_attachment_owner'];

export function createAttachments(core: Core, ask: Ask<'reach' | 'assets' | 'pool' | 'allowance'>) {
  const { cacheOwner, deps } = core;
  const { drafts, platform } = deps;
  const runs = createSingleFlight<string>({ abortWhenLeft: true });
  const { wayOf, ...admit } = createAdmitFiles(core, ask);
  const words = () => deviceCopy().attachments;

  const checkOwner = (ownerKey: string) => {
    const owner = cacheOwner();
    if (owner === null || pcIdentityOf(owner) !== pcIdentityOf(ownerKey)) throw abortError('draft_attachment_owner');
  };

  const bring = async (attachment: ComposerAttachment, localRef: AttachmentLease, ownerKey: string, run: Run) => {
    const { signal, onProgress, confirm, remember, onPaid } = run;
    const { name, mime, size, needsRestage, relayReservationId, selectionId = '' } = attachment;
    const copy = await drafts.resolveDraftAttachmentBytes(localRef, false).catch((cause: unknown) => {
      // Another page of the browser has sent it or taken it out.
      throw tellUser(words().sourceChanged, { code: 'draft_attachment_missing_or_changed', cause });
    });
    const { uri, sha256, leaseId } = copy;
    const file = { uri, name, mime, size, sha256 };
    const readAll = () => platform.largeFiles.read(uri, 0, size);
    const onSent = (bytes: number) => {
      onProgress(size === 0 ? 0 : bytes / size);
    };
    const named = (stagingId: string, more: Pick<ComposerAttachment, 'assetId'> = {}): ComposerAttachment => {
      checkOwner(ownerKey);
      return { ...attachment, ...more, localRef: copy, stagingId, needsRestage: false };
    };
    /** So named its prompt takes every road, and nobody pays for the file again. */
    const throughPool = async (dropped?: string) => {
      if (confirm === undefined) throw tellUser(words().quotaReleasePending);
      const requireInitialConsent = dropped === undefined;
      const order = { file, reservationId: dropped ?? leaseId, requireInitialConsent, confirm, signal, onSent };
      const brought = named(`relay:${await ask.pool.continueAttachment(order)}`);
      onPaid();
      return brought;
    };
    const overRelay = async () => {
      try {
        return named(await stageMediumRelayAttachment(core, ask, { name, mime, sha256, bytes: await readAll() }, signal, onSent));
      } catch (error) {
        if (!(error instanceof MediumRelayUploadInterrupted) || signal.aborted) throw error;
        await remember({ ...attachment, localRef: copy, relayReservationId: error.reservationId });
        if (!error.released) throw tellUser(words().quotaReleasePending, { cause: error });
        return throughPool(error.reservationId);
      }
    };

    checkOwner(ownerKey);
    const way = wayOf(attachment);
    if (isSmallPicture(attachment)) await keepSent(ask, await readAll());
    switch (way) {
      case 'as it is':
        return attachment;
      case 'pool':
        // The allowance goes back before anybody is charged.
        if (relayReservationId !== undefined && !(await ask.allowance.release(relayReservationId)))
          throw tellUser(words().quotaReleasePending);
        return throughPool(relayReservationId);
      case 'relay':
        return overRelay();
      case 'small': {
        const batchId = selectionId.replace(/:\d+$/, '') || leaseId;
        const isAhead = core.captureAssetScope().road === 'tunnel';
        const left = isAhead ? await leaveInCloud(core, { name, mime, bytes: await readAll(), batchId }, signal) : null;
        return named(left ?? `inline:${leaseId}`);
      }
      case 'direct': {
        const { stagingRef, assetId } = await ask.assets.uploadPicked(file, { signal, forceNewStaging: needsRestage === true, onSent });
        return named(stagingRef, { assetId });
      }
    }
  };

  return {
    ...admit,

    /** Answers the attachment with what names it in a prompt. The draft is the caller's to change. */
    async stageUnsentDraftAttachment(
      attachment: ComposerAttachment,
      ownerKey: string,
      options: StageOptions = {},
    ): Promise<ComposerAttachment> {
      const nothing = () => undefined;
      const { signal, onProgress = nothing, confirm, remember = () => Promise.resolve(), onPaid = nothing } = options;
      const { localRef } = attachment;
      if (localRef === undefined) return attachment;
      if (localRef.ownerKey !== ownerKey) throw new DraftIntegrityError('draft_attachment_owner');
      try {
        const run = async (left: AbortSignal): Promise<ComposerAttachment> => {
          try {
            return await bring(attachment, localRef, ownerKey, { signal: left, onProgress, confirm, remember, onPaid });
          } catch (error) {
            if (failureCode(error) !== 'road_changed' || left.aborted) throw error;
            // It goes on over the next road, as often as the phone changes it.
            checkOwner(ownerKey);
            await admit.roadForFiles(left);
            return run(left);
          }
        };
        return await runs.join(localRef.leaseId, run, signal);
      } catch (error) {
        // Only whoever has left, or wants no more of it, wants to hear nothing.
        if (isAbort(error) && (signal?.aborted === true || GIVEN_UP.includes(failureCode(error)))) throw error;
        throw tellUser(failureText(error, words().routeChanged, { storage_quota: words().phoneFull }), { cause: error, ...codeOf(error) });
      }
    },

    nameFiles: createNameFiles(core, ask),
  };
}

function codeOf(error: unknown): { readonly code?: string } {
  const code = failureCode(error);
  return code === undefined ? {} : { code };
}
