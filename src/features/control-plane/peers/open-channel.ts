// One attempt to open a data channel to the computer. Answers an open transport or null; never fails, and leaves nothing open.
//
//   setup: relays, offer, the first way to reach this phone ─▶ signal: the computer answers ─▶ connect: the channel opens
import { codedError, messageOf } from '../../../../lib/coded-error';
import { isText, isWhole, listOf, present, textOr } from '../../../../lib/json';
import { RequestBudget } from '../../../../lib/request-budget';
import type { LinkFailCode } from '../../../../shared/link-telemetry/link-record';
import { DC_REQUEST_CHUNK_FIELD, parseDcChunkCapability } from '../../../../shared/mobile-net-core/dc-chunk-format';
import type { DataChannel, PeerConnection, PeerConnections } from '../../../platform/peer-connection/port';
import { RTC_ATTEMPT_MAX_MS, RTC_WAITS } from '../connection/model/rtc-waits';
import type { LinkTelemetryHost } from '../diagnostics/link-telemetry-host';
import { sdpCandidates } from '../diagnostics/model/ice-candidates';
import type { LogTransportEvent } from '../diagnostics/transport-log';
import type { StartupMark } from '../runtime/startup-timing';
import { noteRemote, type ChannelAttempt } from './channel-attempt';
import type { CloudAccess } from './cloud-access';
import { exchangeOffer, overCloud, RTC_BULK_CHANNEL, type Exchange, type SendSignal } from './exchange-offer';
import type { HeartbeatPace } from './heartbeat';
import { TICKET_REFUSED } from './model/signal-reply';
import { prepareOffer } from './prepare-offer';
import { trickle, type TrickleUpdate } from './trickle';
import type { TurnCredentialsCache } from './turn-credentials';
import { createWebRtcTransport, type TransportDeps, type WebRtcTransport } from './web-rtc-transport';

export type OfferRoute = (deviceId: string, attemptId: string, signal: AbortSignal) => Promise<SendSignal | null>;

interface OpenChannelDeps extends TransportDeps {
  readonly connections: PeerConnections;
  readonly turn: Pick<TurnCredentialsCache, 'fetchTurnCredentials'>;
  readonly telemetry: Pick<LinkTelemetryHost, 'linkRtcProbe'>;
  readonly log: LogTransportEvent;
  /** Another way for the signals of an attempt than the cloud server; null when there is none now. */
  readonly linkSignalRoute?: OfferRoute;
}

interface RtcEstablishOptions extends Pick<ChannelAttempt, 'ticket'> {
  readonly signal: AbortSignal;
  readonly pace?: Partial<HeartbeatPace>;
  /** Asked when the computer has answered; false when another road has been taken meanwhile. */
  readonly acceptAnswer?: () => boolean;
  /** The computer does not take the ticket. */
  readonly refused?: () => void;
  readonly mark?: (mark: StartupMark) => void;
}

type OpenChannel = (access: CloudAccess, options: RtcEstablishOptions) => Promise<WebRtcTransport | null>;

const SUPERSEDED = 'answer_superseded';

export function createOpenChannel(deps: OpenChannelDeps): OpenChannel {
  const { clock, random, telemetry, log, linkSignalRoute } = deps;

  async function connect(attempt: ChannelAttempt, connection: PeerConnection, channel: DataChannel, { answer, sendUpdate }: Exchange) {
    const connecting = attempt.budget.child([], RTC_WAITS.channelOpenMs);
    try {
      const sdp = textOr(answer['answer_sdp'], '');
      const found = (candidate: string) => {
        noteRemote(attempt, candidate);
        connection.addCandidate(candidate).catch(() => undefined);
      };
      for (const candidate of sdpCandidates(sdp)) noteRemote(attempt, candidate);
      await connecting.run(() => connection.acceptAnswer(sdp));
      listOf(answer['candidates']).filter(isText).forEach(found);
      if (sendUpdate !== undefined) {
        const time = new RequestBudget(clock, RTC_WAITS.updateReplyMs, [attempt.searching]);
        const send = (update: TrickleUpdate) => sendUpdate(update, time);
        void trickle({ connection, clock, found, send, signal: time.signal }).finally(() => {
          time.dispose();
        });
      }
      await connecting.run(() => waitForChannelOpen(channel, connecting.signal));
    } finally {
      connecting.dispose();
    }
  }

  return async (access, { ticket, signal, pace, acceptAnswer, refused, mark = () => undefined }) => {
    const budget = new RequestBudget(clock, RTC_ATTEMPT_MAX_MS, [signal]);
    const search = new AbortController();
    const endOpening = () => {
      search.abort();
    };
    const probe = telemetry.linkRtcProbe('all');
    const iceId = `ice-${clock.wall()}-${random().toString(36).slice(2)}`;
    const attempt: ChannelAttempt = {
      access,
      ticket,
      iceId,
      budget,
      searching: search.signal,
      probe,
      mark,
      stage: 'setup',
      relayAvailable: false,
      remote: new Map(),
    };
    let transport: WebRtcTransport | undefined;

    const open = async (): Promise<WebRtcTransport> => {
      mark('rtcBeginAt');
      probe.iceId(iceId);
      // Found out meanwhile, so that no connection takes longer for it.
      const finding = linkSignalRoute?.(access.config.deviceId, probe.attemptId, search.signal).catch(() => null);
      const { connection, channel } = await prepareOffer(deps, attempt);
      const send = (await finding) ?? overCloud(access, clock);
      attempt.stage = 'signal';
      const exchange = await exchangeOffer(connection, send, clock, attempt);
      mark('rtcAnswerAt');
      if (acceptAnswer?.() === false) throw codedError(SUPERSEDED);
      attempt.stage = 'connect';
      await connect(attempt, connection, channel, exchange);
      mark('rtcChannelAt');
      probe.seg('dc_open');

      const { answer } = exchange;
      const generation = answer['rtc_commit_generation'];
      const requestChunkCaps = parseDcChunkCapability(answer[DC_REQUEST_CHUNK_FIELD]);
      transport = createWebRtcTransport(deps, {
        connection,
        channel,
        requestChunkCaps,
        endOpening,
        supportsParallelRecovery: answer['parallel_recovery'] === true,
        ...present({ pace, commitGeneration: isWhole(generation) && generation > 0 ? generation : undefined }),
      });
      const pair = await transport.identifyRoute(budget);
      attempt.pair = pair;
      mark('rtcPairAt');
      if (requestChunkCaps !== null && answer['rtc_bulk_channel'] === RTC_BULK_CHANNEL) {
        try {
          transport.attachBulkChannel(connection.createChannel(RTC_BULK_CHANNEL));
        } catch {
          // Uploads take the main channel.
        }
      }
      if (pair !== null) log('dc', `候选对 ${pair.text}${transport.isRelayed ? '（TURN中继，非直连）' : ''}`, true);
      budget.remaining();
      return transport;
    };

    // Whatever step is waiting, it ends with the attempt.
    budget.signal.addEventListener('abort', endOpening);
    let failure: unknown;
    try {
      return await open();
    } catch (error) {
      failure = error;
      if (messageOf(error) === TICKET_REFUSED) refused?.();
      search.abort();
      transport?.close();
      attempt.connection?.close();
      return null;
    } finally {
      const { connection, relayAvailable, remote, pair } = attempt;
      probe.finish({
        ok: failure === undefined,
        relayAvailable,
        localSdp: connection?.localSdp ?? '',
        remote: [...remote.values()],
        superseded: messageOf(failure) === SUPERSEDED || (signal.aborted && budget.error?.message !== 'request_timeout'),
        ...present({ pair: pair?.shape, code: failure === undefined ? undefined : failCodeOf(attempt, failure) }),
      });
      budget.dispose();
    }
  };
}

/** Fails when the channel ends or the signal aborts before it opens. */
function waitForChannelOpen(channel: DataChannel, signal: AbortSignal): Promise<void> {
  return new Promise((resolve, reject) => {
    const finish = (tell: () => void) => {
      forget();
      signal.removeEventListener('abort', end);
      tell();
    };
    const end = () => {
      finish(() => {
        reject(codedError('channel_open_timeout'));
      });
    };
    const open = () => {
      finish(resolve);
    };
    const forget = channel.listen({ open, end });
    signal.addEventListener('abort', end);
    if (channel.readyState === 'open') open();
    else if (signal.aborted || channel.readyState === 'closed') end();
  });
}

function failCodeOf({ stage, connection }: ChannelAttempt, error: unknown): LinkFailCode {
  const isLate = /timeout/i.test(messageOf(error));
  if (stage === 'signal') return isLate ? 'signal_timeout' : 'signal_failed';
  if (stage === 'connect' && isLate) return connection?.ice === 'failed' ? 'ice_failed' : 'dc_timeout';
  return 'other';
}
