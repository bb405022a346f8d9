// Puts the chunks of requests together again, whatever order they arrive in, within fixed limits. Never throws.
import { joinBytes } from '../../lib/join-bytes';
import { isRecord, isWhole, present } from '../../lib/json';
import { isSha256 } from '../../lib/sha256';
import { decodeBase64 } from './base64';
import { DC_CHUNK_V1, isChunkName, textField, type ChunkedRequestMeta, type DcChunkCaps, type DcChunkCode } from './dc-chunk-format';

interface Meta extends ChunkedRequestMeta {
  readonly bodyBytes: number;
}

interface Chunk {
  readonly chunkId: string;
  readonly requestId: string;
  readonly seq: number;
  readonly total: number;
  readonly bytes: Uint8Array;
  /** In the first chunk only. */
  readonly meta?: Meta;
}

interface Group {
  readonly requestId: string;
  readonly total: number;
  readonly at: number;
  readonly pieces: Map<number, Uint8Array>;
  bytes: number;
  meta?: Meta;
}

interface AssembledRequest extends Meta {
  readonly requestId: string;
  readonly body: Uint8Array;
}

type ChunkOutcome =
  | { readonly status: 'rejected'; readonly code: DcChunkCode }
  | { readonly status: 'buffered'; readonly requestId: string; readonly addedBytes: number; readonly duplicates?: 1 }
  | { readonly status: 'complete'; readonly requestId: string; readonly request: AssembledRequest; readonly addedBytes: number };

const rejected = (code: DcChunkCode): ChunkOutcome => ({ status: 'rejected', code });

const sameBytes = (a: Uint8Array, b: Uint8Array) => a.length === b.length && a.every((byte, at) => byte === b[at]);
const factsOf = (meta?: Meta) =>
  meta && JSON.stringify([meta.sha256, meta.bodyBytes, meta.path, meta.method, meta.query, meta.headers ?? {}]);

export class DcRequestChunkAssembler {
  readonly #caps: DcChunkCaps;
  readonly #now: () => number;
  readonly #groups = new Map<string, Group>();
  #bufferedBytes = 0;

  constructor(now: () => number, caps: DcChunkCaps = DC_CHUNK_V1) {
    this.#now = now;
    this.#caps = caps;
  }

  get bufferedBytes(): number {
    return this.#bufferedBytes;
  }

  get groupCount(): number {
    return this.#groups.size;
  }

  hasRequest(requestId: string): boolean {
    return this.#chunkIdsOf(requestId).length > 0;
  }

  requestIdForChunk(chunkId: unknown): string | undefined {
    return typeof chunkId === 'string' ? this.#groups.get(chunkId)?.requestId : undefined;
  }

  accept(frame: unknown): ChunkOutcome {
    const chunk = this.read(frame);
    if ('code' in chunk) return rejected(chunk.code);
    const { chunkId, requestId, seq, bytes, meta } = chunk;
    const { maxGroups, maxInflightBytes, chunkBytes } = this.#caps;
    const known = this.#groups.get(chunkId);
    const overfull = this.#bufferedBytes + bytes.length > maxInflightBytes;
    if (known === undefined) {
      if (this.hasRequest(requestId)) return rejected('dc_chunk_request_conflict');
      if (this.#groups.size >= maxGroups) return rejected('dc_chunk_group_limit');
      if (overfull) return rejected('dc_chunk_buffer_limit');
    }
    const group: Group = known ?? { requestId, total: chunk.total, at: this.#now(), pieces: new Map(), bytes: 0 };
    this.#groups.set(chunkId, group);
    if (group.requestId !== requestId || group.total !== chunk.total) return this.#refuse(chunkId, 'dc_chunk_identity_mismatch');
    const piece = group.pieces.get(seq);
    if (piece !== undefined) {
      const same = sameBytes(piece, bytes) && (meta === undefined || factsOf(meta) === factsOf(group.meta));
      return same ? { status: 'buffered', requestId, duplicates: 1, addedBytes: 0 } : this.#refuse(chunkId, 'dc_chunk_duplicate_conflict');
    }
    if (overfull) return this.#refuse(chunkId, 'dc_chunk_buffer_limit');
    if (meta !== undefined) {
      const { bodyBytes } = meta;
      if (bodyBytes <= (group.total - 1) * chunkBytes || bodyBytes > group.total * chunkBytes)
        return this.#refuse(chunkId, 'dc_chunk_bad_body_bytes');
      group.meta = meta;
    }
    group.pieces.set(seq, bytes);
    group.bytes += bytes.length;
    this.#bufferedBytes += bytes.length;
    if (group.pieces.size < group.total || group.meta === undefined) return { status: 'buffered', requestId, addedBytes: bytes.length };
    if (group.bytes !== group.meta.bodyBytes) return this.#refuse(chunkId, 'dc_chunk_body_bytes_mismatch');
    this.drop(chunkId);
    const { pieces } = group;
    const body = joinBytes(Array.from({ length: pieces.size }, (_, place) => pieces.get(place) ?? new Uint8Array()));
    return {
      status: 'complete',
      requestId,
      request: { requestId, ...group.meta, body },
      addedBytes: bytes.length,
    };
  }

  /** The chunk that a frame holds, or why it holds none. */
  read(frame: unknown): Chunk | { readonly code: DcChunkCode } {
    if (!isRecord(frame) || frame['type'] !== 'request_chunk') return { code: 'dc_chunk_not_chunk' };
    const { chunk_id: chunkId, request_id: requestId, seq, total, data_base64: data } = frame;
    const { chunkBytes, maxChunks, maxRequestBytes } = this.#caps;
    if (!isChunkName(chunkId)) return { code: 'dc_chunk_bad_chunk_id' };
    if (!isChunkName(requestId)) return { code: 'dc_chunk_bad_request_id' };
    if (!isWhole(seq) || !isWhole(total) || total > maxChunks || seq >= total) return { code: 'dc_chunk_bad_range' };
    if (typeof data !== 'string' || data === '' || data.length > Math.ceil(chunkBytes / 3) * 4 + 4) return { code: 'dc_chunk_bad_payload' };
    let bytes;
    try {
      bytes = decodeBase64(data);
    } catch {
      return { code: 'dc_chunk_bad_base64' };
    }
    if (bytes.length > chunkBytes) return { code: 'dc_chunk_piece_too_large' };
    if (seq < total - 1 && bytes.length < chunkBytes) return { code: 'dc_chunk_short_piece' };
    const chunk = { chunkId, requestId, seq, total, bytes };
    if (seq > 0) return chunk;

    const { sha256, body_bytes: bodyBytes, headers, query } = frame;
    const method = textField(frame, 'method').toUpperCase();
    const path = textField(frame, 'path');
    if (method === '' || path === '') return { code: 'dc_chunk_bad_request' };
    if (!isSha256(sha256)) return { code: 'dc_chunk_bad_hash' };
    if (!isWhole(bodyBytes) || bodyBytes < 1 || bodyBytes > maxRequestBytes) return { code: 'dc_chunk_bad_body_bytes' };
    const texts = isRecord(headers)
      ? Object.entries(headers).filter((entry): entry is [string, string] => typeof entry[1] === 'string')
      : undefined;
    const extras = present({
      query: typeof query === 'string' && query !== '' && query.length <= 4096 ? query : undefined,
      headers: texts && Object.fromEntries(texts.slice(0, 16)),
    });
    return { ...chunk, meta: { method, path, sha256, bodyBytes, ...extras } };
  }

  cancel(requestId: string): void {
    for (const chunkId of this.#chunkIdsOf(requestId)) this.drop(chunkId);
  }

  close(): void {
    this.#groups.clear();
    this.#bufferedBytes = 0;
  }

  drop(chunkId: string): void {
    this.#bufferedBytes -= this.#groups.get(chunkId)?.bytes ?? 0;
    this.#groups.delete(chunkId);
  }

  /** When the oldest request runs out of time; null while there is none. */
  nextDeadline(): number | null {
    const starts = Array.from(this.#groups.values(), ({ at }) => at);
    return starts.length === 0 ? null : Math.min(...starts) + this.#caps.ttlMs;
  }

  /** Gives up every request that ran out of time, and says which. */
  sweep(): readonly { readonly requestId: string; readonly bytes: number }[] {
    const oldest = this.#now() - this.#caps.ttlMs;
    const late = [...this.#groups].filter(([, { at }]) => at < oldest);
    for (const [chunkId] of late) this.drop(chunkId);
    return late.map(([, { requestId, bytes }]) => ({ requestId, bytes }));
  }

  #chunkIdsOf(requestId: string): readonly string[] {
    return [...this.#groups].filter(([, group]) => group.requestId === requestId).map(([chunkId]) => chunkId);
  }

  #refuse(chunkId: string, code: DcChunkCode): ChunkOutcome {
    this.drop(chunkId);
    return rejected(code);
  }
}
