// The state of the link as text, to be shared with whoever helps. Programs read its first lines by their place.
import type { RecoveryEpisode } from '../../connection/model/episode';
import type { AttemptTimes } from '../../connection/readiness';
import type { RuntimeData } from '../../core/state';
import type { LedgerDiagnostics } from '../../realtime/model/ledger-status';

interface TransportView {
  readonly buildStamp: string;
  readonly now: number;
  readonly state: RuntimeData;
  /** Absent before the first connection. */
  readonly events: LedgerDiagnostics | undefined;
  readonly channel: { readonly lastReceivedAgoMs: number } | null;
  readonly episode: Pick<RecoveryEpisode, 'attempts' | 'hasGivenUp'>;
  readonly attempt: AttemptTimes;
  /** Newest first. */
  readonly log: readonly string[];
}

const MAX_ISOLATED = 32;

export const rttsText = (rtts: readonly number[]): string => rtts.map((ms) => (ms < 0 ? '✗' : `${ms}ms`)).join(' / ');

function eventLines(events: LedgerDiagnostics): readonly string[] {
  const { committedCursor, advertisedHead, pending, degraded, unknownSinks, boot, connectionGeneration, resyncGeneration } = events;
  const isolated = events.isolatedReceipts.slice(0, MAX_ISOLATED).map((receipt) => ({
    boot: receipt.boot,
    seq: receipt.seq,
    sinks: receipt.sinks,
  }));
  return [
    `事件确认: cursor=${committedCursor} head=${advertisedHead} pending=${pending} degraded=${degraded} unknown=${unknownSinks.join(',') || '-'}`,
    `事件隔离: boot=${boot ?? '-'} connectionGeneration=${connectionGeneration} resyncGeneration=${resyncGeneration} isolated=${JSON.stringify(isolated)}`,
  ];
}

export function formatTransportDiagnostics({ buildStamp, now, state, events, channel, episode, attempt, log }: TransportView): string {
  const { transportStats: stats, latencyProbe: probe, runtimeConfig: config } = state;
  const since = (at: number) => (at === 0 ? '-' : at - attempt.startedAt);
  const ticket = state.lanTicket ? 'lan' : state.accountAccessToken ? 'cloud' : '无';
  const probed = () => {
    if (probe === null) return '（未测过）';
    const at = new Date(probe.at).toISOString().slice(5, 19).replace('T', ' ');
    return `${at} via ${probe.via}: ${rttsText(probe.rtts) || '（进行中/无样本）'}`;
  };
  return [
    `构建: ${buildStamp}`,
    `—— 状态快照（${new Date(now).toISOString()}）——`,
    `方式: ${state.transportMode} | 连接: ${state.connectionState} | 实时流: ${state.realtimeHealth} | 偏好: ${state.remotePreference}`,
    `数据校订: ${state.realtimeSyncStatus}`,
    `恢复周期: attempts=${episode.attempts} exhausted=${episode.hasGivenUp}`,
    ...(events === undefined ? [] : eventLines(events)),
    `网络: ${state.networkType} | DC 回包龄: ${channel === null ? '无 DC' : `${channel.lastReceivedAgoMs}ms`} | 节流档: ${state.powerSaveLevel} | 环境: ${config.environment}`,
    `PC: ${config.deviceId || '-'} | 票: ${ticket}`,
    `恢复: #${attempt.id} ${attempt.reason} RPC=${since(attempt.rpcAt)}ms SSE=${since(attempt.streamAt)}ms`,
    `计数: 局域网 ${stats.lanOk}/${stats.lanTry} · P2P ${stats.rtcOk}/${stats.rtcTry} · 邮局 ${stats.tunnelOk}/${stats.tunnelTry}`,
    '—— 最近延迟样本 ——',
    probed(),
    '—— 事件环（新→旧）——',
    ...log,
  ].join('\n');
}
