// Orders a transfer through the pool for a file that the user has picked. From then on it lies on disk as a job, with a copy of the file.
import { abortError, tellUser } from '../../../lib/coded-error';
import { present } from '../../../lib/json';
import { makeUuid } from '../../../lib/random';
import { requireAnswer, writeOrFind } from '../../../lib/write-or-find';
import { isInPool, POOL, readParts, readTransfer } from '../../../shared/heavy-pool/transfer';
import { deviceCopy } from '../control-plane/core/copy/copy';
import type { Core } from '../control-plane/runtime/core';
import type { HeavyAccess } from './access';
import type { UploadJob } from './job-list';

export interface PickedUpload {
  readonly uri: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
}

/** `sessionId`: for what comes of it. */
export async function orderUpload(
  { deps }: Pick<Core, 'deps'>,
  access: HeavyAccess,
  { uri, name, mime, size }: PickedUpload,
  sessionId?: string,
  signal?: AbortSignal,
): Promise<UploadJob> {
  const { heavyJobs: list, heavyRequests, platform } = deps;
  const { owner, deviceId, base } = access;
  const copy = await list.copy(uri, makeUuid(platform.random));

  const order = async (isFirst: boolean) => {
    const intent = await heavyRequests.acquireHeavyIntent('create', [owner, deviceId, base, sessionId ?? '', copy.sha256]);
    const facts = { name, mime, size, sha256: copy.sha256, nativeUpload: true, requestId: intent.id };
    const input = { ...facts, ...present({ jobSessionId: sessionId }) };
    const send = async () => {
      const { transfer } = await access.fetchApi(POOL, { method: 'POST', input, signal });
      return { transfer, ordered: requireAnswer(readTransfer(transfer)) };
    };
    // Under the same id it is the same order: sent again, it tells of the first.
    const { transfer, ordered } = await writeOrFind({ write: send, find: send });
    if (!isFirst || isInPool(ordered)) return { intent, transfer, ordered };
    // An older request of this name was never confirmed, and what it had ordered is over.
    await intent.settle();
    return order(false);
  };

  try {
    signal?.throwIfAborted();
    const { intent, transfer, ordered } = await order(true);
    const parts = readParts(transfer, size);
    if (parts === null || copy.size !== size || ordered.deviceId !== deviceId || ordered.sha256 !== copy.sha256)
      throw tellUser(deviceCopy().heavy.badReceipt);
    if (signal?.aborted === true) {
      // The order is cancelled as well, as long as nothing was uploaded for it.
      if (ordered.receivedBytes === 0 && (await list.find(parts.id)) === undefined)
        await access.fetchApi(`${POOL}/${parts.id}`, { method: 'DELETE' }).then(intent.settle, () => undefined);
      throw abortError('request_aborted');
    }
    const done = ordered.state === 'complete' ? parts.partCount : 0;
    const job = await list.add({ ...parts, owner, uri: copy.uri, done, isCancelled: false });
    if (job.uri !== copy.uri) await list.drop(copy.uri).catch(() => undefined);
    // One that stays makes the same order once more, which costs nothing.
    await intent.settle().catch(() => undefined);
    return job;
  } catch (error) {
    await list.drop(copy.uri);
    throw error;
  }
}
