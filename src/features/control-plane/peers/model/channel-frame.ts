// The frames of a data channel: one JSON text each, whose bodies travel as Base64 of their UTF-8 bytes.
import { codedError } from '../../../../../lib/coded-error';
import { fieldsOf, isRecord, isWhole, textOr, type JsonRecord } from '../../../../../lib/json';
import { decodeBase64, encodeBase64 } from '../../../../../shared/mobile-net-core/base64';
import type { RequestChunkFrame } from '../../../../../shared/mobile-net-core/dc-chunk-format';
import { textOfPieces } from '../../../../../shared/mobile-net-core/text-of-pieces';
import type { DcResponse } from '../../clients/engine-transports';

/** What the phone says of a call, in this order. */
interface CallFrame {
  readonly type: 'request';
  readonly action: 'engine_json' | 'engine_stream' | 'rtc_commit';
  readonly stream?: true;
  /** Of the route that begins, with "rtc_commit". */
  readonly generation?: number;
  readonly request_id: string;
  readonly method: string;
  readonly path: string;
  readonly query?: string;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body_base64?: string;
}

interface CancelFrame {
  readonly type: 'cancel';
  readonly request_id: string;
}

export type OutgoingFrame = CallFrame | CancelFrame | RequestChunkFrame;

const encoder = new TextEncoder();
export const textToBase64 = (text: string): string => encodeBase64(encoder.encode(text));

/** Characters that become bytes at once, a multiple of four: large bodies are never held as one piece. */
const STEP = 65_536;
const room = new Uint8Array((STEP / 4) * 3);

/** The computer's Base64: what does not belong there is passed over. The bytes count until others are read. */
export function base64ToBytes(text: string): Uint8Array {
  try {
    return decodeBase64(text, room);
  } catch {
    return decodeBase64(text.replace(/[^A-Za-z0-9+/]/g, ''), room);
  }
}

function* bytesIn(body: string): Generator<Uint8Array, void> {
  for (let at = 0; at < body.length; at += STEP) yield decodeBase64(body.slice(at, at + STEP), room);
}

/**
 * A frame as it came; undefined when it is none. A long one is nearly all Base64: that is cut out, since the engine takes several
 * times as long to read it as JSON.
 */
export function frameIn(text: string): JsonRecord | undefined {
  try {
    const [start = '', name = ''] = /"(body_base64|data_base64)":"/.exec(text) ?? [];
    const from = text.indexOf(start) + start.length;
    const to = text.indexOf('"', from);
    const base64 = text.slice(from, to);
    if (name !== '' && !base64.includes('\\')) {
      const rest: unknown = JSON.parse(text.slice(0, from) + text.slice(to));
      if (isRecord(rest) && rest[name] === '') return { ...rest, [name]: base64 };
    }
    const frame: unknown = JSON.parse(text);
    return isRecord(frame) ? frame : undefined;
  } catch {
    return undefined;
  }
}

/** The text of a frame's body; none when it has no body. `stream` goes on from one frame to the next. */
export function textOf(frame: JsonRecord, stream?: TextDecoder): string {
  const body = textOr(frame['body_base64'], '');
  if (stream !== undefined || body.length <= STEP) return textOfPieces([base64ToBytes(body)], stream);
  try {
    return textOfPieces(bytesIn(body));
  } catch {
    return textOfPieces([base64ToBytes(body)]);
  }
}

/** The end of a call: the computer's answer, whatever its status. Throws the failure that it tells of; undefined for other frames. */
export function answerIn(frame: JsonRecord): DcResponse | undefined {
  const { type, status = 200, headers, error } = frame;
  if (type !== 'response' && type !== 'error') return undefined;
  if (type === 'error' || !isWhole(status)) throw codedError(textOr(error, '') || 'rtc_error');
  return {
    status,
    headers: fieldsOf(headers) as DcResponse['headers'],
    bodyText: textOf(frame),
  };
}
