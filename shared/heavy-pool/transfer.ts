// The paid pool at the cloud server, and a file in it as the server tells of it.
import { fieldsOf, isName, isText, isTime, isWhole, nameOr, present, textOr } from '../../lib/json';
import { isSha256 } from '../../lib/sha256';

export const POOL = '/api/v1/mobile/heavy-transfers';

export interface HeavyTransfer {
  readonly id: string;
  readonly deviceId: string;
  readonly name: string;
  readonly mime: string;
  readonly size: number;
  readonly sha256: string;
  readonly receivedBytes: number;
  readonly state: string;
  /** What the computer has made it of. */
  readonly parentId?: string;
  /** The computer has left it here for the phone. */
  readonly historyDownload: boolean;
  readonly expiresAt?: number | string;
}

export const heavyTransferId = (value: unknown): value is string => isText(value) && /^ht_[0-9a-f]{32}$/.test(value);

export function readTransfer(value: unknown): HeavyTransfer | null {
  const { id, deviceId, name, mime, size, sha256, receivedBytes, state, parentId, historyDownload, expiresAt } = fieldsOf(value);
  if (!heavyTransferId(id) || !isText(deviceId) || !isWhole(size) || !isSha256(sha256)) return null;
  return {
    id,
    deviceId,
    size,
    sha256,
    name: textOr(name, ''),
    mime: textOr(mime, ''),
    state: textOr(state, ''),
    receivedBytes: isWhole(receivedBytes) ? receivedBytes : 0,
    historyDownload: historyDownload === true,
    ...present({
      parentId: nameOr(parentId, undefined),
      expiresAt: isTime(expiresAt) || isName(expiresAt) ? expiresAt : undefined,
    }),
  };
}

/** In which parts a file goes to the pool. */
export interface Parts {
  readonly id: string;
  readonly size: number;
  readonly partBytes: number;
  readonly partCount: number;
}

const LARGEST_PART = 8_388_608;

/** Null unless the order is for a file of this size, in parts that make up the whole. */
export function readParts(transfer: unknown, size: number): Parts | null {
  const { id, partBytes, partCount, ...facts } = fieldsOf(transfer);
  if (!heavyTransferId(id) || facts['size'] !== size || !isWhole(partBytes) || partBytes < 1 || partBytes > LARGEST_PART) return null;
  return partCount === Math.ceil(size / partBytes) ? { id, size, partBytes, partCount } : null;
}

/** A film that the computer has made. */
export const isResult = ({ state, parentId, mime }: HeavyTransfer) =>
  state === 'complete' && heavyTransferId(parentId) && /^video\/[a-z\d.+-]+$/i.test(mime);

const ended = ['cancelled', 'canceled', 'expired', 'deleted'];
export const isInPool = ({ state }: Pick<HeavyTransfer, 'state'>) => !ended.includes(state);
