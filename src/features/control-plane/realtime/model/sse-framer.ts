// Cuts a stream of server-sent events into frames, whatever pieces it arrives in. A long frame costs what its length says,
// in however many pieces it came: only new text is searched for the end of a line.
import { CodedError } from '../../../../../lib/coded-error';
import type { Writable } from '../../../../../lib/json';
import { utf8ByteLength } from '../../../../../lib/utf8';

export const MAX_FRAME_BYTES = 64 * 1024 * 1024;

export interface SseFrame {
  readonly event: string;
  /** The last id that the stream named, in this frame or before it. */
  readonly id?: string;
  readonly data: string;
  readonly retryMs?: number;
}

interface SseFramerOptions {
  /** Without it, broken characters are replaced. */
  readonly fatalUtf8?: boolean;
  /** Answers pings that carry no data, too. */
  readonly emitEmptyPing?: boolean;
  /** Without it, an id counts for its own frame only. */
  readonly persistId?: boolean;
}

/** The stream cannot be read on: whoever feeds the framer resets it or gives the stream up. */
class SseFramingError extends CodedError {
  constructor(code: 'invalid_utf8' | 'frame_too_large') {
    super(code);
    this.name = 'SseFramingError';
  }
}

const SPACE = 32;

export class SseFramer {
  readonly #maxFrameBytes: number;
  readonly #options: Required<SseFramerOptions>;
  #decoder: TextDecoder | undefined;
  #isFirst = true;
  /** The pieces of the line that has not ended yet. */
  #line: string[] = [];
  /** The text so far ends with a carriage return: a line feed behind it belongs to the same line end. */
  #heldReturn = false;
  #skipsLineFeed = false;
  #frameBytes = 0;
  #event = '';
  #data: string | undefined;
  #id: string | undefined;
  #retryMs: number | undefined;

  constructor(maxFrameBytes = MAX_FRAME_BYTES, options: SseFramerOptions = {}) {
    if (!Number.isSafeInteger(maxFrameBytes) || maxFrameBytes < 1) throw new TypeError('Invalid SSE frame limit');
    this.#maxFrameBytes = maxFrameBytes;
    this.#options = { fatalUtf8: true, emitEmptyPing: false, persistId: true, ...options };
  }

  /** The frames that the piece completes. With `final` nothing follows that could complete a character or a line end. */
  feed(chunk: string | Uint8Array, final = false): SseFrame[] {
    const text = this.#read(chunk, final);
    const frames: SseFrame[] = [];
    const isBytes = typeof chunk !== 'string';
    const isTight = this.#frameBytes + (isBytes ? chunk.length : text.length * 3) > this.#maxFrameBytes;
    const heldReturn = !final && text.endsWith('\r');
    const end = heldReturn ? text.length - 1 : text.length;
    let lineStart = 0;
    let frameStart = 0;
    let feedAt = text.indexOf('\n');
    let returnAt = text.indexOf('\r');
    for (;;) {
      const isReturn = returnAt !== -1 && (feedAt === -1 || returnAt < feedAt);
      const lineEnd = isReturn ? returnAt : feedAt;
      if (lineEnd === -1 || lineEnd === end) break;
      const line = this.#endLine(text.slice(lineStart, lineEnd));
      lineStart = lineEnd + (isReturn && feedAt === lineEnd + 1 ? 2 : 1);
      if (line === '') {
        if (isTight) this.#count(utf8ByteLength(text.slice(frameStart, lineStart)));
        frameStart = lineStart;
        this.#dispatch(frames);
      } else {
        this.#takeField(line);
      }
      if (isReturn) returnAt = text.indexOf('\r', lineStart);
      if (feedAt !== -1 && feedAt < lineStart) feedAt = text.indexOf('\n', lineStart);
    }
    this.#heldReturn = heldReturn;
    this.#skipsLineFeed = final && text.endsWith('\r');
    if (lineStart < end) this.#line.push(text.slice(lineStart, end));
    this.#count(isBytes && frameStart === 0 ? chunk.length : utf8ByteLength(text.slice(frameStart, end)));
    return frames;
  }

  /** The frames that the end of the stream completes; with `dispatchPartial` also the one that it cuts off. */
  finish({ dispatchPartial = false }: { readonly dispatchPartial?: boolean } = {}): SseFrame[] {
    const frames = this.feed(this.#decoder === undefined ? '' : new Uint8Array(), true);
    if (!dispatchPartial) return frames;
    const line = this.#endLine('');
    if (line !== '') this.#takeField(line);
    this.#dispatch(frames);
    return frames;
  }

  /** Forgets everything of the stream so far. */
  reset(): void {
    this.#decoder = undefined;
    this.#isFirst = true;
    this.#line = [];
    this.#heldReturn = false;
    this.#skipsLineFeed = false;
    this.#id = undefined;
    this.#startFrame();
  }

  #startFrame(): void {
    this.#frameBytes = 0;
    this.#event = '';
    this.#data = undefined;
    this.#retryMs = undefined;
  }

  #read(chunk: string | Uint8Array, final: boolean): string {
    let text = typeof chunk === 'string' ? chunk : this.#decode(chunk, final);
    if (this.#heldReturn) return `\r${text}`;
    if (text === '') return text;
    if (this.#isFirst && text.startsWith('\uFEFF')) text = text.slice(1);
    this.#isFirst = false;
    return this.#skipsLineFeed && text.startsWith('\n') ? text.slice(1) : text;
  }

  #decode(chunk: Uint8Array, final: boolean): string {
    this.#decoder ??= new TextDecoder('utf-8', { fatal: this.#options.fatalUtf8, ignoreBOM: true });
    try {
      return this.#decoder.decode(chunk, { stream: !final });
    } catch {
      throw new SseFramingError('invalid_utf8');
    }
  }

  #count(bytes: number): void {
    this.#frameBytes += bytes;
    if (this.#frameBytes > this.#maxFrameBytes) throw new SseFramingError('frame_too_large');
  }

  #endLine(end: string): string {
    if (this.#line.length === 0) return end;
    const pieces = this.#line;
    this.#line = [];
    pieces.push(end);
    return pieces.join('');
  }

  #takeField(line: string): void {
    const colon = line.indexOf(':');
    const name = colon === -1 ? line : line.slice(0, colon);
    const value = colon === -1 ? '' : line.slice(line.charCodeAt(colon + 1) === SPACE ? colon + 2 : colon + 1);
    if (name === 'data') this.#data = this.#data === undefined ? value : `${this.#data}\n${value}`;
    else if (name === 'event') this.#event = value;
    else if (name === 'id') this.#id = value.includes('\0') ? this.#id : value;
    else if (name === 'retry' && /^\d+$/.test(value) && Number.isSafeInteger(Number(value))) this.#retryMs = Number(value);
  }

  #dispatch(frames: SseFrame[]): void {
    if (this.#data !== undefined || (this.#options.emitEmptyPing && this.#event === 'ping')) {
      const frame: Writable<SseFrame> = { event: this.#event || 'message', data: this.#data ?? '' };
      if (this.#id !== undefined) frame.id = this.#id;
      if (this.#retryMs !== undefined) frame.retryMs = this.#retryMs;
      frames.push(frame);
    }
    this.#startFrame();
    if (!this.#options.persistId) this.#id = undefined;
  }
}
