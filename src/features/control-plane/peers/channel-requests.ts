// Calls over a data channel. Each is settled exactly once, whatever the other side sends, and leaves nothing behind.
import type { Clock } from '../../../../lib/clock';
import { abortError, codedError } from '../../../../lib/coded-error';
import { present } from '../../../../lib/json';
import type { Random } from '../../../../lib/random';
import { utf8ByteLength } from '../../../../lib/utf8';
import { DC_CHUNK_V1, type DcChunkCaps } from '../../../../shared/mobile-net-core/dc-chunk-format';
import { createChunkId, splitRequestChunks } from '../../../../shared/mobile-net-core/split-request-chunks';
import type { Digest } from '../../../platform/digest/port';
import type { DcRequest, DcResponse } from '../clients/engine-transports';
import { createBodyRoom } from './body-room';
import type { BulkChannel } from './bulk-channel';
import type { ChannelLine } from './channel-line';
import { rtcPathCategory } from './channel-traffic';
import type { Heartbeat } from './heartbeat';
import { answerIn, textToBase64 } from './model/channel-frame';
import { sendRequestChunks } from './send-request-chunks';

/** The largest body that travels within the frame of its call. */
const RTC_MAX_BODY_BYTES = DC_CHUNK_V1.legacyRequestBytes;
/** The bodies of all larger calls under way together. */
const DC_CHUNK_SEND_IN_FLIGHT_BYTES = 8_388_608;

interface ChannelRequestsOptions {
  readonly line: ChannelLine;
  readonly bulk: BulkChannel;
  readonly clock: Clock;
  readonly random: Random;
  readonly digest: Pick<Digest, 'text'>;
  /** How the computer takes bodies in pieces; null when it does not. */
  readonly caps: DcChunkCaps | null;
  readonly requestTimeoutMs: number;
  readonly heartbeat: Pick<Heartbeat, 'sent' | 'timedOut'>;
}

export function createChannelRequests(options: ChannelRequestsOptions) {
  const { line, bulk, clock, random, digest, caps, requestTimeoutMs, heartbeat } = options;
  const inPieces = { calls: 0, bytes: 0 };
  const room = createBodyRoom(DC_CHUNK_V1.maxInflightBytes);

  /** Sends the body in frames of its own, again over the main channel when the bulk channel is lost before the answer. */
  async function sendInPieces(id: string, request: DcRequest, bytes: number, ended: AbortSignal): Promise<void> {
    const { method, path, query, headers, bodyText = '' } = request;
    const sha256 = await digest.text(bodyText);
    const chunkId = createChunkId(clock.wall(), random);
    const frames = splitRequestChunks(
      { requestId: id, chunkId, method, path, bodyText, bodyBytes: bytes, sha256, ...present({ query, headers }) },
      caps ?? DC_CHUNK_V1,
    );
    const main = {
      isFull: (seq: number) => seq > 0 && line.isFull(),
      send(frame: Parameters<ChannelLine['sendEnvelope']>[0] & { readonly seq: number }) {
        line.sendEnvelope(frame, frame.seq === 0);
      },
    };
    await room.use(bytes, async () => {
      if (bulk.carries(path)) await bulk.carry(frames, ended);
      await sendRequestChunks(frames, main, clock, ended);
    });
  }

  /** `generation` makes it the notice that this route is the one in use. */
  return async function send(request: DcRequest, generation?: number): Promise<DcResponse> {
    const { method, path, query, headers, bodyText = '', signal, timeoutMs = requestTimeoutMs } = request;
    if (signal?.aborted === true) throw abortError('request_aborted');
    const refusal = line.refusal();
    if (refusal !== undefined) throw refusal;
    const bytes = utf8ByteLength(bodyText);
    if (bytes > (caps?.maxRequestBytes ?? RTC_MAX_BODY_BYTES)) throw codedError('rtc_frame_too_large');
    const isLarge = bytes > RTC_MAX_BODY_BYTES;
    if (isLarge && (inPieces.calls >= DC_CHUNK_V1.maxGroups || inPieces.bytes + bytes > DC_CHUNK_SEND_IN_FLIGHT_BYTES)) {
      throw codedError('rtc_chunk_busy');
    }

    const id = line.nextId();
    const sending = isLarge ? new AbortController() : undefined;
    return new Promise((resolve, reject) => {
      const settle = (tell: () => void) => {
        if (!line.end(id)) return;
        cancelTimer();
        signal?.removeEventListener('abort', leave);
        if (sending !== undefined) {
          sending.abort();
          inPieces.calls--;
          inPieces.bytes -= bytes;
        }
        tell();
      };
      const fail = (error: unknown) => {
        settle(() => {
          reject(error instanceof Error ? error : codedError('rtc_error'));
        });
      };
      const cannotSend = (cause: unknown) => {
        fail(codedError('rtc_send_failed', { cause }));
      };
      const leave = () => {
        settle(() => {
          line.sendCancel(id);
          reject(abortError('request_aborted'));
        });
      };
      const cancelTimer = clock.schedule(() => {
        settle(() => {
          line.sendCancel(id);
          reject(codedError('rtc_request_timeout'));
          heartbeat.timedOut();
        });
      }, timeoutMs);
      signal?.addEventListener('abort', leave);
      line.wait(id, {
        category: rtcPathCategory(path),
        receive(frame) {
          try {
            const answer = answerIn(frame);
            if (answer === undefined) return;
            settle(() => {
              resolve(answer);
            });
          } catch (error) {
            fail(error);
          }
        },
        lost() {
          fail(codedError('rtc_closed'));
        },
      });

      heartbeat.sent();
      if (sending !== undefined) {
        inPieces.calls++;
        inPieces.bytes += bytes;
        sendInPieces(id, request, bytes, sending.signal).catch(cannotSend);
        return;
      }
      try {
        const what = generation === undefined ? ({ action: 'engine_json' } as const) : ({ action: 'rtc_commit', generation } as const);
        const body_base64 = bodyText === '' ? undefined : textToBase64(bodyText);
        line.sendEnvelope({ type: 'request', ...what, request_id: id, method, path, ...present({ query, headers, body_base64 }) });
      } catch (error) {
        cannotSend(error);
      }
    });
  };
}
