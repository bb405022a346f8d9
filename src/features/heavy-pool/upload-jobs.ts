// Uploads what the user has agreed to pay for. A job lies on disk; it goes on when the app starts, comes back to the front or finds
// another network, as long as its account and its computer are chosen.
//
//   going ──all parts are there──▶ gone from here      cancelled ──the server knows──▶ gone
import { abortError } from '../../../lib/coded-error';
import { unlessLeft } from '../../../lib/unless-left';
import { writeOrFind } from '../../../lib/write-or-find';
import { isInPool, readTransfer, POOL } from '../../../shared/heavy-pool/transfer';
import { failureCode } from '../control-plane/clients/model/failure-code';
import type { Core } from '../control-plane/runtime/core';
import { captureHeavyAccess, type HeavyAccess, isOver } from './access';
import type { UploadJob } from './job-list';
import { orderUpload, type PickedUpload } from './order-upload';
import { uploadParts } from './upload-parts';

/** How an upload from this phone stands. */
export interface UploadState {
  readonly status: 'running' | 'paused' | 'cancelling';
  readonly uploadedBytes: number;
}

interface Life {
  readonly controller: AbortController;
  sent: number;
}

/** After a trouble on the way it tries again by itself, less and less often: each try may send a whole part. */
const AGAIN_MS = 15_000;
const SELDOM_MS = 1_800_000;
const SOON_MS = 1000;

export function createUploadJobs(core: Core) {
  const { heavyJobs: list, heavyRequests, platform } = core.deps;
  const running = new Map<string, Life>();
  let stopWaiting = () => undefined as void;
  /** In a row. */
  let failures = 0;

  const later = (ms = Math.min(SELDOM_MS, AGAIN_MS * 2 ** failures++)) => {
    stopWaiting();
    stopWaiting = core.clock.schedule(look, ms);
  };
  /** Nobody waits for it: what fails, of the phone's own storage, too, is tried again. */
  const look = () => {
    wake().catch(() => {
      later();
    });
  };

  const upload = async (access: HeavyAccess, { id }: UploadJob) => {
    if (running.has(id)) return;
    const controller = new AbortController();
    const { signal } = controller;
    const life: Life = { controller, sent: 0 };
    running.set(id, life);
    const carryOn = async () => {
      const job = await list.find(id);
      if (job === undefined || job.isCancelled || signal.aborted) return;
      await uploadParts({
        access,
        transfers: platform.fileTransfers,
        uri: job.uri,
        parts: job,
        done: job.done,
        signal,
        onPart(done) {
          failures = 0;
          return list.change(id, { done });
        },
        onSent(bytes) {
          life.sent = bytes;
        },
      });
      await list.remove(id);
    };
    try {
      // Another page of the app may be at it: this one takes over when that is closed. A part that is on its way may go on when the
      // upload is stopped: nobody waits for it.
      await heavyRequests.takeTurn(`orvo.mobile.heavy-upload.${id}`, () => unlessLeft(carryOn(), signal));
    } catch (error) {
      if (controller.signal.aborted) return;
      // The server wants no more of it, or the copy is lost: what is told of it comes from there.
      if (isOver(error) || failureCode(error) === 'file_missing') await list.remove(id);
      else if (core.active()) later();
    } finally {
      if (running.get(id) === life) running.delete(id);
    }
  };
  /** They may be taken up again at once. */
  const stopAll = (why: string) => {
    const stopped = Array.from(running.values());
    running.clear();
    for (const { controller } of stopped) controller.abort(abortError(why));
  };

  const cancel = async (access: HeavyAccess, id: string) => {
    await list.change(id, { isCancelled: true });
    running.get(id)?.controller.abort(abortError('heavy_cancelled'));
    const gone = (error: unknown) => {
      if (!isOver(error)) throw error;
      return {};
    };
    await writeOrFind({
      write: () => access.fetchApi(`${POOL}/${id}`, { method: 'DELETE' }).catch(gone),
      find: () =>
        access.fetchApi(`${POOL}/${id}`).then((reply) => {
          const transfer = readTransfer(reply['transfer']);
          return transfer !== null && isInPool(transfer) ? undefined : reply;
        }, gone),
    });
    await list.remove(id);
  };

  const goOn = (access: HeavyAccess, job: UploadJob) => (job.isCancelled ? cancel(access, job.id) : upload(access, job));

  /** Whatever waits for this account and computer. */
  async function wake(): Promise<void> {
    const owner = core.cacheOwner();
    if (owner === null || !core.read().accountAccessToken || core.read().networkType === 'none') return;
    const waiting = (await list.all()).filter((job) => job.owner === owner);
    if (waiting.length === 0 || !core.active() || core.cacheOwner() !== owner) return;
    const access = captureHeavyAccess(core);
    await Promise.all(
      waiting.map((job) =>
        goOn(access, job).catch(() => {
          later();
        }),
      ),
    );
  }

  core.onStart('pool-uploads', () => {
    const stops = [
      core.subscribe((now, before) => {
        const isOther = now.accountAccessToken !== before.accountAccessToken || now.selectedDeviceId !== before.selectedDeviceId;
        const isMoved = now.networkRevision !== before.networkRevision;
        const hasLeft = now.accountAccessToken === null || now.selectedDeviceId !== before.selectedDeviceId;
        // What was on its way over another network may never hear of its end, and nothing goes on for an account that has left.
        if (isMoved || (isOther && hasLeft)) stopAll('upload_left');
        if (isMoved || isOther) failures = 0;
        if (isMoved) later(SOON_MS);
        else if (isOther) look();
      }),
      platform.appState.subscribe((state) => {
        if (state !== 'active') return;
        failures = 0;
        look();
      }),
    ];
    list
      .tidy()
      .catch(() => undefined)
      .then(look, look);
    return () => {
      for (const stop of stops) stop();
      stopAll('runtime_ended');
    };
  });

  return {
    /** Takes it out of the pool, whoever has brought it there. */
    cancel,
    async resume(access: HeavyAccess, id: string): Promise<void> {
      const job = await list.find(id);
      if (job?.isCancelled === true) await cancel(access, id);
      else if (job !== undefined)
        upload(access, job).catch(() => {
          later();
        });
    },
    /** Null when this phone does not upload it. */
    async state(id: string): Promise<UploadState | null> {
      const job = await list.find(id);
      if (job === undefined) return null;
      const life = running.get(id);
      const status = job.isCancelled ? 'cancelling' : life === undefined ? 'paused' : 'running';
      return { status, uploadedBytes: Math.min(job.size, Math.max(life?.sent ?? 0, job.done * job.partBytes)) };
    },

    /** Orders the transfer and begins. `sessionId`: for what comes of it. The picked file is not needed any more afterwards. */
    async start(access: HeavyAccess, file: PickedUpload, sessionId?: string, signal?: AbortSignal): Promise<string> {
      const job = await orderUpload(core, access, file, sessionId, signal);
      upload(access, job).catch(() => {
        later();
      });
      return job.id;
    },
  };
}
