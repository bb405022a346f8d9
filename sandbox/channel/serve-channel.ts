// The computer's end of a data channel: it answers the same calls as by any other way, in frames.
import { createHash } from 'node:crypto';
import { wait, type Clock } from '../../lib/clock';
import { joinBytes } from '../../lib/join-bytes';
import { fieldsOf, isText, textOr, type JsonRecord } from '../../lib/json';
import { decodeBase64 } from '../../shared/mobile-net-core/base64';
import type { DcChunkCaps } from '../../shared/mobile-net-core/dc-chunk-format';
import { DcRequestChunkAssembler } from '../../shared/mobile-net-core/dc-request-chunk-assembler';
import type { DataChannel } from '../../src/platform/peer-connection/port';
import type { Peer, PeerReply } from '../wire/peer';

interface ChannelServerOptions {
  readonly peer: Peer;
  readonly clock: Clock;
  readonly caps: DcChunkCaps;
  /** Whether this route may become the one in use. */
  readonly commit: (generation: unknown) => boolean;
}

/**
 * Sending pauses while this many bytes wait in the main channel, so a long reply does not pile up
 * there.
 */
const HIGH_WATER = 1_048_576;
/** Larger frames leave in pieces. */
const LARGEST_FRAME = 60_000;
/**
 * Counted before base64: 32,768 bytes become 43,692 characters, which with the fields around them
 * stays below LARGEST_FRAME. A larger piece has to be checked against that limit.
 */
const PIECE_BYTES = 32_768;

/**
 * Offset and length are needed because a view may cover part of a larger buffer; without them the
 * whole buffer would be encoded.
 */
const base64Of = (bytes: Uint8Array) => Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64');

/** For all channels of one phone: `serve` is called with the main one first. */
export function createChannelServer({ peer, clock, caps, commit }: ChannelServerOptions) {
  const assembler = new DcRequestChunkAssembler(clock.wall, caps);
  // Calls under way by request_id, so that a cancel frame, or the end of the main channel, can
  // abort them.
  const running = new Map<string, AbortController>();
  let main: DataChannel | undefined;
  let pieces = 0;

  const send = async (frame: JsonRecord) => {
    const text = JSON.stringify(frame);
    const frames = text.length > LARGEST_FRAME ? inPieces(text, frame['request_id'], `fc_${++pieces}`) : [text];
    for (const next of frames) {
      // Asked again before every piece, so pieces of several replies may mix on the channel;
      // chunk_id and seq tell them apart.
      while ((main?.bufferedAmount ?? 0) >= HIGH_WATER) await wait(clock, 1);
      // The channel may have closed during the wait. The frame is then dropped quietly, since send
      // on a closed channel would throw.
      if (main?.readyState === 'open') main.send(next);
    }
  };

  // Turns a frame into an ordinary call for the peer. The host is there because URL needs one, and
  // header names become lower case, as handlers look them up that way.
  const ask = (call: JsonRecord, body: Uint8Array, signal: AbortSignal): Promise<PeerReply> => {
    const query = textOr(call['query'], '');
    return peer({
      method: textOr(call['method'], 'GET'),
      url: new URL(`http://computer${textOr(call['path'], '/')}${query === '' ? '' : `?${query}`}`),
      headers: Object.fromEntries(Object.entries(fieldsOf(call['headers'])).map(([name, value]) => [name.toLowerCase(), String(value)])),
      body,
      signal,
    });
  };

  const answer = async (call: JsonRecord, body: Uint8Array) => {
    const request_id = textOr(call['request_id'], '');
    // Settled here without asking the peer: 200 when this route becomes the one in use, 409 when
    // it may not.
    if (call['action'] === 'rtc_commit') {
      await send({ type: 'response', request_id, status: commit(call['generation']) ? 200 : 409 });
      return;
    }
    const asker = new AbortController();
    running.set(request_id, asker);
    try {
      const reply = await ask(call, body, asker.signal);
      if (call['stream'] === true) {
        for await (const piece of piecesOf(reply)) {
          // After a cancel the stream stops without a stream_end. Leaving the loop also closes the
          // reply's own iterator.
          if (asker.signal.aborted) return;
          await send({ type: 'stream_chunk', request_id, body_base64: base64Of(piece) });
        }
        await send({ type: 'stream_end', request_id });
      } else {
        const whole: Uint8Array[] = [];
        // Without streaming the body is gathered whole before anything leaves, so a failure
        // halfway gives one error frame and no partial response.
        for await (const piece of piecesOf(reply)) whole.push(piece);
        const { status, headers = {} } = reply;
        await send({ type: 'response', request_id, status, headers, body_base64: base64Of(joinBytes(whole)) });
      }
    } catch {
      // Reached when the peer fails and also when a body breaks off, so a phone may get this after
      // some stream_chunk frames.
      await send({ type: 'error', request_id, error: 'engine_unreachable' });
    } finally {
      running.delete(request_id);
    }
  };

  const receive = (text: string) => {
    const frame = fieldsOf(JSON.parse(text));
    // A cancel for a call that has finished or was not known does nothing.
    if (frame['type'] === 'cancel') running.get(textOr(frame['request_id'], ''))?.abort();
    else if (frame['type'] === 'request') void answer(frame, decodeBase64(textOr(frame['body_base64'], '')));
    else if (frame['type'] === 'request_chunk') {
      // Any outcome besides these two needs no reply.
      const outcome = assembler.accept(frame);
      if (outcome.status === 'rejected' && isText(frame['request_id'])) {
        void send({ type: 'error', request_id: frame['request_id'], error: outcome.code });
      } else if (outcome.status === 'complete') {
        // The assembled request names its id requestId, while answer reads request_id, so it is
        // renamed and the rest is passed on as in a single frame.
        const { body, sha256, requestId, ...call } = outcome.request;
        // Checks the joined body against the hash that the phone sent, in lower-case hex, before
        // the peer sees any of it.
        if (createHash('sha256').update(body).digest('hex') === sha256) void answer({ ...call, request_id: requestId }, body);
        else void send({ type: 'error', request_id: requestId, error: 'dc_chunk_bad_hash' });
      }
    }
  };

  return {
    serve(channel: DataChannel): void {
      // Decided by order: the first channel served is the main one and stays so. Replies leave on
      // it even when the call came in on another.
      const isMain = main === undefined;
      main ??= channel;
      channel.listen({
        message: receive,
        end() {
          // The end of a side channel leaves calls running, because their replies do not travel on
          // it.
          if (!isMain) return;
          for (const asker of running.values()) asker.abort();
          assembler.close();
        },
      });
    },
    /** Says something unasked. */
    send,
    close() {
      main?.close();
    },
  };
}
export type ChannelServer = ReturnType<typeof createChannelServer>;

/**
 * Cuts by bytes and not by characters: 70,000 bytes make three pieces of 32,768, 32,768 and 4,464.
 * A character may be split between two, so the receiver has to join the bytes before decoding
 * them.
 */
function inPieces(text: string, id: unknown, chunk_id: string): string[] {
  const bytes = Buffer.from(text);
  const total = Math.ceil(bytes.length / PIECE_BYTES);
  return Array.from({ length: total }, (_, seq) => {
    const data_base64 = base64Of(bytes.subarray(seq * PIECE_BYTES, (seq + 1) * PIECE_BYTES));
    return JSON.stringify({ type: 'frame_chunk', chunk_id, ...(isText(id) ? { request_id: id } : {}), seq, total, data_base64 });
  });
}

async function* piecesOf({ body = '' }: PeerReply): AsyncGenerator<Uint8Array> {
  const whole = typeof body === 'string' || body instanceof Uint8Array;
  // A text or a byte array is wrapped as one piece; looped over directly, it would come apart into
  // characters or numbers. A reply without a body gives one empty piece.
  for await (const piece of whole ? [body] : body) yield typeof piece === 'string' ? new TextEncoder().encode(piece) : piece;
}
