// Calls and event streams between the phone and the computer over an open data channel.
//
//   open ──(a newer one takes over)──▶ retired: finishes what is under way
//     └──────── closed by us, by the computer, or declared dead ────────▶ closed: everything under way has failed, once
import type { Clock } from '../../../../lib/clock';
import { codedError } from '../../../../lib/coded-error';
import { isRecord, isText, textOr, type JsonRecord } from '../../../../lib/json';
import type { Random } from '../../../../lib/random';
import { DEFAULT_REQUEST_TIMEOUT_MS, type RequestBudget } from '../../../../lib/request-budget';
import type { DcChunkCaps } from '../../../../shared/mobile-net-core/dc-chunk-format';
import { RtcFrameAssembler } from '../../../../shared/mobile-net-core/rtc-frame-assembler';
import type { Digest } from '../../../platform/digest/port';
import type { DataChannel, PeerConnection } from '../../../platform/peer-connection/port';
import type { DataChannelTransport, DcRequest, DcStreamHandlers } from '../clients/engine-transports';
import { createBulkChannel } from './bulk-channel';
import { createChannelLine } from './channel-line';
import { createChannelRequests } from './channel-requests';
import { createChannelStreams } from './channel-streams';
import { createChannelTraffic, type ChannelMetering } from './channel-traffic';
import { createHeartbeat, DEFAULT_HEARTBEAT, type HeartbeatPace } from './heartbeat';
import { base64ToBytes, frameIn, textOf } from './model/channel-frame';
import { isDirectPair, readSelectedPair, type SelectedPair } from './selected-pair';

const COMMIT_TIMEOUT_MS = 3000;
/** The longest offer of a file, as Base64. */
const LONGEST_OFFER = 8192;

/** What the computer's answer to the offer said. */
export interface ChannelFacts {
  /** Null: it takes no bodies in pieces. */
  readonly requestChunkCaps: DcChunkCaps | null;
  /** Numbers the route, where the computer counts them. */
  readonly commitGeneration?: number;
  /** It can prove an old channel and open a new one at the same time. */
  readonly supportsParallelRecovery: boolean;
}

export interface TransportDeps {
  readonly clock: Clock;
  readonly random: Random;
  readonly digest: Pick<Digest, 'text'>;
  readonly metering: ChannelMetering;
  /** For developers. */
  readonly warn: (text: string) => void;
}

export interface WebRtcTransport extends DataChannelTransport, ChannelFacts {
  readonly isOpen: boolean;
  readonly isRelayed: boolean;
  readonly retired: boolean;
  /** How both ends reach each other; null while unknown. */
  readonly selectedPair: string | null;
  /** Told once when the channel is lost, after everything under way has failed. Closing it ourselves is no loss. */
  onLost: (() => void) | null;
  /** The computer has a file for the phone. */
  onRelayAttachmentOffer: ((offer: JsonRecord) => void) | null;
  openStream(request: Omit<DcRequest, 'bodyText'>, handlers: DcStreamHandlers, parent?: RequestBudget): () => void;
  /** Tells the computer that this is the route in use now. Computers that do not count routes need not know. */
  commitRoute(signal?: AbortSignal): Promise<void>;
  /** Finds out how both ends reach each other. */
  identifyRoute(budget: RequestBudget): Promise<SelectedPair | null>;
  attachBulkChannel(channel: DataChannel): void;
  pauseHeartbeat(): void;
  resumeHeartbeat(): void;
  /** Begins nothing any more, and no longer looks for ways between the two ends. */
  retire(): void;
  /** The same, and closes when what is under way has ended, or soon. */
  leave(): void;
  close(): void;
}

interface TransportOptions extends ChannelFacts {
  readonly connection: PeerConnection;
  readonly channel: DataChannel;
  readonly pace?: Partial<HeartbeatPace>;
  /** Ends what still belongs to opening the channel; runs when it is retired or closed. */
  readonly endOpening?: () => void;
}

export function createWebRtcTransport(deps: TransportDeps, options: TransportOptions): WebRtcTransport {
  const { clock, warn } = deps;
  const { connection, channel, pace, endOpening, ...facts } = options;
  const traffic = createChannelTraffic(deps.metering);
  let isClosed = false;
  let isRetired = false;
  let cancelLeaving: (() => void) | undefined;
  let selectedPair: string | null = null;

  const pieces = new RtcFrameAssembler({
    complete: (text) => {
      handleFrame(text);
    },
    accepts: (id) => line.waiter(id) !== undefined,
    decodeBase64: base64ToBytes,
    schedule: clock.schedule,
  });
  const line = createChannelLine({
    channel,
    clock,
    traffic,
    dropPieces: (id) => {
      pieces.cancel(id);
    },
    markLost,
  });
  const bulk = createBulkChannel(clock, traffic);
  const heartbeat = createHeartbeat({
    ...DEFAULT_HEARTBEAT,
    ...pace,
    clock,
    probe() {
      const probe = { type: 'request', action: 'engine_json', request_id: line.nextId('rtc_hb_'), method: 'GET' } as const;
      try {
        line.sendEnvelope({ ...probe, path: '/agent/health' });
      } catch {
        // The next look at the channel tells.
      }
    },
    declareDead(reason) {
      if (isClosed) return;
      warn(`DC 判死：${reason}`);
      markLost();
    },
  });
  const { requestChunkCaps: caps } = facts;
  const sendRequest = createChannelRequests({
    ...deps,
    line,
    bulk,
    caps,
    requestTimeoutMs: DEFAULT_REQUEST_TIMEOUT_MS,
    heartbeat,
  });
  const openStream = createChannelStreams({ line, traffic, clock, openTimeoutMs: DEFAULT_REQUEST_TIMEOUT_MS });

  function markLost(): void {
    if (isClosed) return;
    const { onLost } = transport;
    transport.close();
    onLost?.();
  }

  function handleFrame(text: string): void {
    if (isClosed) return;
    heartbeat.received();
    const frame = frameIn(text);
    if (frame === undefined) return;
    if (frame['type'] === 'frame_chunk') {
      pieces.accept(frame);
      return;
    }
    const waiter = line.waiter(textOr(frame['request_id'], ''));
    if (frame['type'] !== 'stream_chunk' || waiter === undefined) traffic.received(frame, text, waiter?.category);
    if (frame['type'] === 'relay_attachment_offer') takeOffer(frame);
    else waiter?.receive(frame, text);
  }

  function takeOffer(frame: JsonRecord): void {
    const body = frame['body_base64'];
    if (isRetired || !isText(body) || body === '' || body.length > LONGEST_OFFER) return;
    try {
      const offer: unknown = JSON.parse(textOf(frame));
      if (isRecord(offer)) transport.onRelayAttachmentOffer?.(offer);
    } catch {
      // No offer then.
    }
  }

  const transport: WebRtcTransport = {
    ...facts,
    onLost: null,
    onRelayAttachmentOffer: null,
    get isOpen() {
      return line.isOpen();
    },
    get isAlive() {
      return line.isOpen() && heartbeat.isAlive();
    },
    get isRelayed() {
      return selectedPair?.includes('relay') === true;
    },
    get isDirect() {
      return isDirectPair(selectedPair);
    },
    get retired() {
      return isRetired;
    },
    get selectedPair() {
      return selectedPair;
    },
    get bufferedAmount() {
      return line.waitingBytes;
    },
    get lastReceivedAgoMs() {
      return Math.round(heartbeat.silentMs());
    },
    get frameXray() {
      return traffic.xray();
    },
    request: (request) => sendRequest(request),
    openStream,
    async commitRoute(signal) {
      const { commitGeneration: generation } = facts;
      if (generation === undefined) return;
      const notice = { method: 'POST', path: '', timeoutMs: COMMIT_TIMEOUT_MS, ...(signal === undefined ? {} : { signal }) };
      const { status } = await sendRequest(notice, generation);
      if (status !== 200) throw codedError('rtc_commit_rejected');
    },
    async identifyRoute(budget) {
      const pair = await budget.run(() => readSelectedPair(connection));
      selectedPair = pair?.text ?? null;
      return pair;
    },
    attachBulkChannel: bulk.attach,
    pauseHeartbeat: heartbeat.pause,
    resumeHeartbeat: heartbeat.resume,
    retire() {
      if (isRetired) return;
      isRetired = true;
      line.retire();
      endOpening?.();
    },
    leave() {
      transport.retire();
      if (isClosed) return;
      cancelLeaving = clock.schedule(transport.close, DEFAULT_REQUEST_TIMEOUT_MS);
      line.whenIdle(transport.close);
    },
    close() {
      if (isClosed) return;
      isClosed = true;
      cancelLeaving?.();
      endOpening?.();
      pieces.close();
      heartbeat.stop();
      line.close();
      connection.close();
    },
  };
  channel.listen({ message: handleFrame, end: markLost });
  return transport;
}
