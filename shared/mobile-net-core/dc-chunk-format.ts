// How a request too large for one message of the data channel is cut up, and what the computer says it accepts of that.
import { CodedError } from '../../lib/coded-error';
import { isNameUpTo, isRecord, isWhole, type JsonRecord } from '../../lib/json';

export const DC_CHUNK_V1 = {
  version: 1,
  maxRequestBytes: 2_097_152,
  /** Every chunk but the last carries exactly as many bytes. */
  chunkBytes: 49_152,
  maxChunks: 43,
  /** Requests that one assembler puts together at once, and the bytes that it holds for them. */
  maxGroups: 8,
  maxInflightBytes: 4_194_304,
  /** From a request's first chunk until it must be whole. */
  ttlMs: 15_000,
  /** The largest chunk frame as UTF-8 text. */
  maxFrameBytes: 73_728,
  /** Up to here a body travels inline in its request frame. */
  legacyRequestBytes: 49_152,
} as const;

export type DcChunkCaps = { readonly [Field in keyof typeof DC_CHUNK_V1]: number };

/** The field of the data channel's answer that holds the capability. */
export const DC_REQUEST_CHUNK_FIELD = 'dc_request_chunk';

export function dcChunkCapability({ maxRequestBytes, chunkBytes }: DcChunkCaps = DC_CHUNK_V1) {
  return { version: 1, max_bytes: maxRequestBytes, chunk_bytes: chunkBytes } as const;
}

/** A computer may lower the sizes, never raise them. Null: it takes no chunks. */
export function parseDcChunkCapability(value: unknown): DcChunkCaps | null {
  if (!isRecord(value)) return null;
  const { version, max_bytes: maxRequestBytes, chunk_bytes: chunkBytes } = value;
  if (version !== 1 || !isWhole(maxRequestBytes) || !isWhole(chunkBytes)) return null;
  if (chunkBytes < 1024 || chunkBytes > DC_CHUNK_V1.chunkBytes) return null;
  if (maxRequestBytes < chunkBytes || maxRequestBytes > DC_CHUNK_V1.maxRequestBytes) return null;
  return { ...DC_CHUNK_V1, maxRequestBytes, chunkBytes, maxChunks: Math.ceil(maxRequestBytes / chunkBytes) };
}

/** What the first chunk says of the whole request. */
export interface ChunkedRequestMeta {
  readonly method: string;
  readonly path: string;
  readonly query?: string;
  readonly headers?: Readonly<Record<string, string>>;
  /** Of the whole body, 64 lower-case hexadecimal digits. */
  readonly sha256: string;
}

export interface RequestChunkFrame extends Partial<ChunkedRequestMeta> {
  readonly type: 'request_chunk';
  readonly chunk_id: string;
  readonly request_id: string;
  readonly seq: number;
  readonly total: number;
  readonly data_base64: string;
  readonly body_bytes?: number;
}

export type DcChunkCode =
  | `dc_chunk_${'bad_request_id' | 'bad_request' | 'bad_hash' | 'empty_body' | 'body_too_large' | 'too_many_chunks' | 'frame_too_large'}`
  | `dc_chunk_${'bad_base64' | 'not_chunk' | 'bad_chunk_id' | 'bad_range' | 'bad_payload' | 'piece_too_large' | 'short_piece'}`
  | `dc_chunk_${'bad_body_bytes' | 'request_conflict' | 'group_limit' | 'buffer_limit' | 'identity_mismatch' | 'duplicate_conflict'}`
  | `dc_chunk_${'body_bytes_mismatch' | 'account_request_limit' | 'account_buffer_limit'}`;

export class DcChunkError extends CodedError {
  constructor(code: DcChunkCode) {
    super(code);
    this.name = 'DcChunkError';
  }
}

export const isChunkName = isNameUpTo(128);
export const textField = (frame: JsonRecord, name: string) => (typeof frame[name] === 'string' ? frame[name].trim() : '');
