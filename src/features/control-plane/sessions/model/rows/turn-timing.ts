// How long a turn took, as the engine reports it: only figures that agree with each other count.
import { isRecord } from '../../../../../../lib/json';
import type { TurnTiming } from '../projection/session-records';

function freezeTurnTiming(startedAt: unknown, endedAt: unknown): TurnTiming | undefined {
  if (typeof startedAt !== 'number' || typeof endedAt !== 'number') return undefined;
  if (!Number.isFinite(startedAt) || !Number.isFinite(endedAt) || startedAt <= 0 || endedAt < startedAt) return undefined;
  return { startedAt, endedAt, durationMs: endedAt - startedAt };
}

export function validTurnTiming(value: unknown): TurnTiming | undefined {
  if (!isRecord(value)) return undefined;
  const timing = freezeTurnTiming(value['startedAt'], value['endedAt']);
  return timing?.durationMs === value['durationMs'] ? timing : undefined;
}

export function formatTurnDuration(durationMs: number, locale: 'zh' | 'en' = 'zh'): string {
  const seconds = Math.floor(Math.max(0, durationMs) / 1000);
  const hours = Math.floor(seconds / 3600);
  const minutes = Math.floor((seconds % 3600) / 60);
  const [hour, minute, second, gap] = locale === 'en' ? ['h', 'm', 's', ' '] : ['小时', '分', '秒', ''];
  const pieces = [`${seconds % 60}${second}`];
  if (hours > 0 || minutes > 0) pieces.unshift(`${minutes}${minute}`);
  if (hours > 0) pieces.unshift(`${hours}${hour}`);
  return pieces.join(gap);
}
