// Puts together the frames that the computer had to split. What breaks a rule is dropped without a word: the request
// that waits for it has a time limit of its own.
import type { Clock } from '../../lib/clock';
import { isRecord, isWhole } from '../../lib/json';
import { isChunkName } from './dc-chunk-format';
import { textOfPieces } from './text-of-pieces';

const MAX_CHUNKS = 256;
const MAX_PIECE_BYTES = 32_768;
const MAX_PIECE_TEXT = 44_000;
const MAX_GROUPS = 16;
const MAX_BUFFERED_BYTES = 16_777_216;

interface Group {
  readonly requestId: string | undefined;
  readonly total: number;
  readonly pieces: Map<number, Uint8Array>;
  bytes: number;
  readonly cancelExpiry: () => void;
}

export interface FrameAssemblerPorts {
  /** Takes each frame once it is whole. */
  complete(text: string): void;
  /** Whether somebody still waits for frames of this request. */
  accepts(requestId: string): boolean;
  decodeBase64(text: string): Uint8Array;
  readonly schedule: Clock['schedule'];
}

export class RtcFrameAssembler {
  readonly #ports: FrameAssemblerPorts;
  readonly #ttlMs: number;
  readonly #groups = new Map<string, Group>();
  #bufferedBytes = 0;

  constructor(ports: FrameAssemblerPorts, ttlMs = 15_000) {
    this.#ports = ports;
    this.#ttlMs = ttlMs;
  }

  get bufferedBytes(): number {
    return this.#bufferedBytes;
  }

  get groupCount(): number {
    return this.#groups.size;
  }

  accept(frame: unknown): void {
    if (!isRecord(frame)) return;
    const { chunk_id: chunkId, seq, total, data_base64: data } = frame;
    const requestId = typeof frame['request_id'] === 'string' ? frame['request_id'] : undefined;
    if (!isChunkName(chunkId) || !isWhole(seq) || !isWhole(total) || seq >= total || total > MAX_CHUNKS) return;
    if (typeof data !== 'string' || data === '' || data.length > MAX_PIECE_TEXT) return;
    if (requestId !== undefined && !this.#ports.accepts(requestId)) return;

    const group = this.#groups.get(chunkId) ?? this.#open(chunkId, requestId, total);
    if (group === undefined) return;
    if (group.total !== total || group.requestId !== requestId) {
      this.drop(chunkId);
      return;
    }
    if (group.pieces.has(seq)) return;
    const piece = this.#decode(data);
    if (piece === undefined || piece.length > MAX_PIECE_BYTES || this.#bufferedBytes + piece.length > MAX_BUFFERED_BYTES) {
      this.drop(chunkId);
      return;
    }
    group.pieces.set(seq, piece);
    group.bytes += piece.length;
    this.#bufferedBytes += piece.length;
    if (group.pieces.size < total) return;
    this.drop(chunkId);
    const inOrder = Array.from({ length: total }, (_, at) => group.pieces.get(at) ?? new Uint8Array());
    this.#ports.complete(textOfPieces(inOrder));
  }

  cancel(requestId: string): void {
    for (const [chunkId, group] of this.#groups) if (group.requestId === requestId) this.drop(chunkId);
  }

  close(): void {
    for (const chunkId of this.#groups.keys()) this.drop(chunkId);
  }

  drop(chunkId: string): void {
    const group = this.#groups.get(chunkId);
    if (group === undefined) return;
    group.cancelExpiry();
    this.#bufferedBytes -= group.bytes;
    this.#groups.delete(chunkId);
  }

  #open(chunkId: string, requestId: string | undefined, total: number): Group | undefined {
    if (this.#groups.size >= MAX_GROUPS) return undefined;
    const expire = () => {
      this.drop(chunkId);
    };
    const group = {
      requestId,
      total,
      pieces: new Map<number, Uint8Array>(),
      bytes: 0,
      cancelExpiry: this.#ports.schedule(expire, this.#ttlMs),
    };
    this.#groups.set(chunkId, group);
    return group;
  }

  #decode(data: string): Uint8Array | undefined {
    try {
      return this.#ports.decodeBase64(data);
    } catch {
      return undefined;
    }
  }
}
