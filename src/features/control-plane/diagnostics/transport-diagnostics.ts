// Counts how often each road to the computer was tried and how often it worked, notes what becomes of the connection, and puts it
// all into words for whoever helps.
import { createSerialQueue } from '../../../../lib/serial-queue';
import type { DataChannelTransport } from '../clients/engine-transports';
import { buildStampOf } from '../core/build-stamp';
import type { TransportStats } from '../core/state';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { formatTransportDiagnostics } from './model/format-transport-diagnostics';
import type { FullView } from './model/full-report';
import { formatTransportEvent } from './model/transport-event';
import type { TransportEvent } from './model/transport-event';
import { createLatencyProbe } from './probe-latency';

type Counter = keyof TransportStats;

export type ChannelFacts = Pick<DataChannelTransport, 'lastReceivedAgoMs' | 'bufferedAmount' | 'frameXray'>;

export interface TransportDiagnostics {
  bump(counter: Counter): Promise<void>;
  /** Begins to note changes of the connection, and counts on from what was saved. */
  hydrate(): Promise<void>;
  probeLatency(): Promise<void>;
  buildTransportDiagnostics(): string;
  /** The same with whatever else can explain what the phone did. */
  gatherDiagnostics(): Promise<FullView>;
  /** How the data channel is; null without one. */
  getChannelFacts(): ChannelFacts | null;
  getTransportEvents(): readonly TransportEvent[];
}

/** The script has stood still for longer than the phone leaves it alone for a moment. */
const LONG_SILENCE_MS = 180_000;

export function createTransportDiagnostics(core: Core, ask: Ask<'link' | 'computer' | 'ledger' | 'readiness'>): TransportDiagnostics {
  const { active, calls, clock, deps, domains, log, read, submit, subscribe } = core;
  const { storage, transportLog, platform } = deps;
  const saves = createSerialQueue();
  let hydration: Promise<void> | undefined;
  let areSaved = false;

  const count = async (change: (stats: TransportStats) => TransportStats) => {
    const { status } = await submit([
      domains.diagnostics.update(({ transportStats }) => ({ transportStats: change(transportStats) }), active),
    ]);
    return status === 'committed' && active();
  };
  const save = () => {
    const { transportStats } = read();
    saves.run(() => storage.saveTransportStats(transportStats)).catch(() => undefined);
  };

  const noteChanges = () => {
    subscribe((state, before) => {
      const { connectionState: now, realtimeHealth: line, error } = state;
      if (now !== before.connectionState) {
        const outcome = now === 'connected' ? true : now === 'error' ? false : null;
        log('conn', `连接态 ${before.connectionState} → ${now}${error ? `：${error}` : ''}`, outcome);
      }
      if (line !== before.realtimeHealth) log('conn', `实时流 ${before.realtimeHealth} → ${line}`, line === 'live' ? true : null);
    });
  };

  const hydrate = async () => {
    noteChanges();
    const [stored, , lastAlive] = await Promise.all([
      storage.loadTransportStats(),
      transportLog.hydrateTransportLog(),
      storage.loadLastAlive(),
    ]);
    const names = Object.keys(stored) as Counter[];
    const isAdded = await count(
      (stats) => Object.fromEntries(names.map((name) => [name, stats[name] + stored[name]])) as unknown as TransportStats,
    );
    if (!isAdded) return;
    areSaved = true;
    save();
    const silence = clock.wall() - (lastAlive ?? Infinity);
    if (silence > LONG_SILENCE_MS)
      log('probe', `上次运行的最后活动在 ${Math.round(silence / 60_000)} 分钟前：可能是在后台、已退出或曾经卡住`);
  };

  const buildTransportDiagnostics = () =>
    formatTransportDiagnostics({
      buildStamp: buildStampOf(platform.appConfig),
      now: clock.wall(),
      state: read(),
      events: ask.ledger.cursor()?.consumer.diagnostics(),
      channel: calls.transports.getWebRtcTransport(),
      episode: ask.link.episode() ?? { attempts: 0, hasGivenUp: false },
      attempt: ask.readiness.attempt(),
      log: transportLog.getTransportEvents().map(formatTransportEvent),
    });

  return {
    async bump(counter) {
      if ((await count((stats) => ({ ...stats, [counter]: stats[counter] + 1 }))) && areSaved) save();
    },
    hydrate: () => (active() ? (hydration ??= hydrate().catch(() => undefined)) : Promise.resolve()),
    probeLatency: createLatencyProbe(core, ask),
    buildTransportDiagnostics,
    async gatherDiagnostics() {
      const report = buildTransportDiagnostics();
      const lastAlive = await storage.loadLastAlive().catch(() => null);
      const { forensics, traffic, telemetry } = deps.diagnostics;
      const [newest] = traffic.listTrafficRecordings();
      return {
        report,
        now: clock.wall(),
        lastAlive,
        screen: forensics.uiForensicsSnapshot(),
        renders: forensics.getLastRenderSample(),
        traffic: traffic.getGlobalTotals(),
        recording: newest === undefined ? null : traffic.loadTrafficRecording(newest),
        attempts: telemetry.recentLinkAttempts(),
        requests: calls.transports.getRequestMetrics(),
      };
    },
    getChannelFacts() {
      const channel = calls.transports.getWebRtcTransport();
      if (channel === null) return null;
      const { lastReceivedAgoMs, bufferedAmount, frameXray } = channel;
      return { lastReceivedAgoMs, bufferedAmount, frameXray };
    },
    getTransportEvents: transportLog.getTransportEvents,
  };
}
