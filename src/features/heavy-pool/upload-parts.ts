// Brings a file to the paid pool, part by part. Each part goes to an address that the server signs for it alone.
import { fieldsOf, parseJson } from '../../../lib/json';
import { type Parts, POOL } from '../../../shared/heavy-pool/transfer';
import type { FileTransfers } from '../../platform/file-transfers/port';
import { refusePage } from '../control-plane/clients/model/refuse-page';
import { deviceCopy } from '../control-plane/core/copy/copy';
import { type HeavyAccess, isDone, refused } from './access';
import { signedAddress } from './model/signed-address';

interface Upload {
  readonly access: HeavyAccess;
  readonly transfers: FileTransfers;
  readonly uri: string;
  readonly parts: Parts;
  /** How many parts are there already. */
  readonly done?: number;
  readonly signal?: AbortSignal | undefined;
  /** Told of each part that has arrived. */
  readonly onPart?: (done: number) => Promise<void>;
  /** Bytes of the whole file that have gone so far. */
  readonly onSent?: (bytes: number) => void;
}

/** A signature that has run out is made anew so many times. */
const MORE_TRIES = 2;

function isStale(status: number, text: string): boolean {
  const { error } = fieldsOf(parseJson(text));
  return status === 401 || (status === 403 && error === 'sign_invalid') || (status === 410 && error === 'sign_expired');
}

export async function uploadParts(upload: Upload): Promise<void> {
  const { access, parts, done = 0, signal, onPart } = upload;
  for (let index = done; index < parts.partCount; index++) {
    await putPart(upload, index);
    await onPart?.(index + 1);
  }
  const { status } = await access.request(`${POOL}/${parts.id}/complete`, { method: 'POST', signal });
  if (!isDone(status)) throw refused(deviceCopy().heavy.transfer.complete, status);
}

async function putPart({ access, transfers, uri, parts, signal, onSent }: Upload, index: number): Promise<void> {
  const words = deviceCopy().heavy.transfer;
  const path = `${POOL}/${parts.id}/parts/${index}`;
  const offset = index * parts.partBytes;
  const slice = await transfers.cut({ uri, offset, length: Math.min(parts.partBytes, parts.size - offset) });
  try {
    for (let left = MORE_TRIES; ; left--) {
      signal?.throwIfAborted();
      const signed = await access.request(`${path}/sign`, { method: 'POST', signal });
      if (!isDone(signed.status)) throw refused(words.authorize, signed.status);
      const address = signedAddress(signed.fields['url'], access.base, path);
      if (address === null) throw refused(words.destination, signed.status);
      const { status, text } = await slice.send(address.url, {
        method: 'PUT',
        headers: { 'Content-Type': 'application/octet-stream' },
        onSent: (bytes) => onSent?.(offset + bytes),
        ...(signal === undefined ? {} : { signal }),
      });
      if (isDone(status)) return refusePage(text);
      if (left === 0 || !isStale(status, text)) throw refused(words.interrupted, status);
    }
  } finally {
    await slice.discard();
  }
}
