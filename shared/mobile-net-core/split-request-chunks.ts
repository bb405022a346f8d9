// Cuts a request into frames that the data channel can carry.
import { present } from '../../lib/json';
import type { Random } from '../../lib/random';
import { isSha256 } from '../../lib/sha256';
import { utf8ByteLength } from '../../lib/utf8';
import { encodeBase64 } from './base64';
import {
  DC_CHUNK_V1,
  DcChunkError,
  isChunkName,
  type ChunkedRequestMeta,
  type DcChunkCaps,
  type RequestChunkFrame,
} from './dc-chunk-format';
import { utf8Pieces } from './utf8-pieces';

interface RequestToSplit extends ChunkedRequestMeta {
  readonly requestId: string;
  readonly chunkId: string;
  readonly bodyText: string;
  /** What `bodyText` takes in UTF-8. Whoever sends has counted it already: to count a large one again would hold up the script. */
  readonly bodyBytes: number;
}

export function createChunkId(now: number, random: Random): string {
  return `rc_${now.toString(36)}${random().toString(36).slice(2, 8)}`;
}

/**
 * The frames of one request, each built when it is asked for, so that a large body never holds up the script in one piece.
 * What cannot be sent is refused here, before the first frame. They can be gone through again for another attempt.
 */
export function splitRequestChunks(request: RequestToSplit, caps: DcChunkCaps = DC_CHUNK_V1): Iterable<RequestChunkFrame> {
  const { requestId, chunkId, bodyText, bodyBytes, sha256, query, headers } = request;
  const total = Math.ceil(bodyBytes / caps.chunkBytes);
  if (!isChunkName(requestId)) throw new DcChunkError('dc_chunk_bad_request_id');
  if (request.method === '' || request.path === '') throw new DcChunkError('dc_chunk_bad_request');
  if (!isSha256(sha256)) throw new DcChunkError('dc_chunk_bad_hash');
  if (bodyBytes === 0) throw new DcChunkError('dc_chunk_empty_body');
  if (bodyBytes > caps.maxRequestBytes) throw new DcChunkError('dc_chunk_body_too_large');
  if (total > caps.maxChunks) throw new DcChunkError('dc_chunk_too_many_chunks');

  const method = request.method.trim().toUpperCase();
  const meta = { method, path: request.path, ...present({ query, headers }), sha256, body_bytes: bodyBytes };
  function* frames(): Generator<RequestChunkFrame, void> {
    let seq = 0;
    for (const piece of utf8Pieces(bodyText, caps.chunkBytes)) {
      const frame = {
        type: 'request_chunk',
        chunk_id: chunkId,
        request_id: requestId,
        seq,
        total,
        data_base64: encodeBase64(piece),
      } as const;
      yield seq === 0 ? { ...frame, ...meta } : frame;
      seq++;
    }
  }
  // Only the first frame can grow too large: the others hold nothing of unbounded length.
  const [first] = frames();
  if (utf8ByteLength(JSON.stringify(first)) > caps.maxFrameBytes) throw new DcChunkError('dc_chunk_frame_too_large');
  return { [Symbol.iterator]: frames };
}
