// What the page of the diagnostics says of the state of the link, as words.
import { entryOf } from '../../../lib/records';
import { monthAndDay, formatClock, twoDigits } from '../../../lib/time-text';
import type { FrameXray } from '../../features/control-plane/clients/engine-transports';
import type { LatencyProbe, RuntimeData } from '../../features/control-plane/core/state';
import type { TransportDiagnosticNumbers } from '../../features/control-plane/diagnostics/model/report-numbers';
import type { ChannelFacts } from '../../features/control-plane/diagnostics/transport-diagnostics';
import { pageTexts as texts } from './page-texts';

/** Most of what arrives there says nothing else than that the line is alive. */
const QUIET = 'heartbeat/other';

export function formatXray(xray: FrameXray | undefined): string {
  if (xray === undefined) return texts.noChannel;
  const { envelopes, sseTypes } = xray;
  const count = (type: string) => entryOf(envelopes, type) ?? 0;
  const types = Object.entries(sseTypes).flatMap(([type, times]) => (type === QUIET ? [] : `${type}×${times}`));
  return `响应×${count('response')} 流块×${count('stream_chunk')}${types.length > 0 ? ` | ${types.join(' ')}` : ''}`;
}

const named = (table: Readonly<Record<string, string>>, name: string) => entryOf(table, name) ?? name;
const orUnknown = (value: number | undefined) => value ?? texts.unknown;
const yesOrNo = (value: boolean | undefined) => (value === undefined ? texts.unknown : texts[value ? 'yes' : 'no']);

/** Names and values, in the order in which they are shown. */
export function liveRows(
  state: RuntimeData,
  channel: ChannelFacts | null,
  { capturedAt, recovery, events }: TransportDiagnosticNumbers,
  build: string,
): readonly (readonly [name: string, value: string | number])[] {
  const { transportMode, runtimeConfig: config, lastMessagesPageBytes: bytes, error } = state;
  const ticket = state.lanTicket ? 'lan' : state.accountAccessToken ? 'cloud' : 'none';
  return [
    [texts.transport, transportMode === 'webrtc' ? texts.routes[state.rtcRoute] : named(texts.transports, transportMode)],
    [texts.connection, state.connectionState + (error ? `（${error}）` : '')],
    [texts.line, state.realtimeHealth],
    [texts.network, state.networkType],
    [texts.received, channel === null ? texts.noChannel : texts.receivedAgo(Math.round(channel.lastReceivedAgoMs))],
    [texts.backlog, channel === null ? texts.noChannel : `${channel.bufferedAmount}B`],
    [texts.xray, formatXray(channel?.frameXray)],
    [texts.pageBytes, bytes === null ? texts.none : `${(bytes / 1024).toFixed(1)}KB`],
    [texts.ticket, texts.tickets[ticket]],
    [texts.power, named(texts.powers, state.powerSaveLevel)],
    [texts.environment, config.environment],
    [texts.computer, config.deviceId || texts.none],
    [texts.build, build],
    [texts.captured, capturedAt ?? texts.unknown],
    [texts.attempts, orUnknown(recovery?.attempts)],
    [texts.exhausted, yesOrNo(recovery?.exhausted)],
    [texts.cursor, orUnknown(events?.cursor)],
    [texts.head, orUnknown(events?.head)],
    [texts.pending, orUnknown(events?.pending)],
    [texts.degraded, yesOrNo(events?.degraded)],
    [texts.unknownSinks, orUnknown(events?.unknownSinkCount)],
  ];
}

const SLOW_MS = 300;
const FAIR_MS = 120;

/** The samples, and what they mean; nothing before the first. */
export function probeLines({ via, rtts }: LatencyProbe): readonly string[] {
  if (rtts.length === 0) return [];
  const samples = texts.samples(named(texts.transports, via), rtts.map((ms) => (ms < 0 ? '✗' : `${ms}ms`)).join(' / '));
  const good = rtts.filter((ms) => ms >= 0);
  if (good.length === 0) return [samples, texts.dead];
  const mean = Math.round(good.reduce((sum, ms) => sum + ms, 0) / good.length);
  const grade = mean > SLOW_MS ? texts.slow : mean > FAIR_MS ? texts.fair : texts.good;
  return [samples, texts.summary(mean, Math.min(...good), Math.max(...good), grade)];
}

export function eventTime(at: number): string {
  const date = new Date(at);
  return `${monthAndDay(date)} ${formatClock(date)}:${twoDigits(date.getSeconds())}`;
}
