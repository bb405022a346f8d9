// Puts together the frames that the computer had to split. What breaks a rule is dropped without a word: the request
// that waits for it has a time limit of its own.
import type { Clock } from '../../lib/clock';
import { isRecord, isWhole } from '../../lib/json';
import { base64Length } from './base64';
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
  /** As they came: they are read once all are there. */
  readonly pieces: Map<number, string>;
  bytes: number;
  readonly cancelExpiry: () => void;
}

interface FrameAssemblerPorts {
  /** Takes each frame once it is whole. */
  complete(text: string): void;
  /** Whether somebody still waits for frames of this request. */
  accepts(requestId: string): boolean;
  /** Its bytes count until the next call. */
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
    const bytes = base64Length(data);
    if (bytes > MAX_PIECE_BYTES || this.#bufferedBytes + bytes > MAX_BUFFERED_BYTES) {
      this.drop(chunkId);
      return;
    }
    group.pieces.set(seq, data);
    group.bytes += bytes;
    this.#bufferedBytes += bytes;
    if (group.pieces.size < total) return;
    this.drop(chunkId);
    const text = this.#read(group);
    if (text !== undefined) this.#ports.complete(text);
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
      pieces: new Map<number, string>(),
      bytes: 0,
      cancelExpiry: this.#ports.schedule(expire, this.#ttlMs),
    };
    this.#groups.set(chunkId, group);
    return group;
  }

  #read({ pieces, total }: Group): string | undefined {
    const { decodeBase64 } = this.#ports;
    function* inOrder() {
      for (let at = 0; at < total; at++) yield decodeBase64(pieces.get(at) ?? '');
    }
    try {
      return textOfPieces(inOrder());
    } catch {
      return undefined;
    }
  }
}
