// What the link service says of the day's allowance for files over a relay, how long that holds, and how it is told.
import { fieldsOf, isWhole, isWholeUpTo, present } from '../../../../../lib/json';
import { deviceCopy } from '../../core/copy/copy';

export interface RelayQuotaFacts {
  readonly mediumRemainingBytes: number;
  /** Milliseconds since the epoch. */
  readonly resetAt: number;
  readonly congestion?: 'account' | 'node';
  readonly retryAfterMs?: number;
  /** A file was refused for want of allowance. */
  readonly insufficient?: true;
}

export interface RelayQuotaSnapshot {
  readonly facts: RelayQuotaFacts;
  readonly until: number;
}

/** 20 MB a day. */
const isDailyAmount = isWholeUpTo(20_000_000);
const HOLDS_MS = 5000;

const congestions: ReadonlyMap<unknown, 'account' | 'node'> = new Map([
  ['account-congestion', 'account'],
  ['node-congestion', 'node'],
]);
const pauseOf = (value: unknown) => (isWhole(value) && value > 0 ? value : undefined);

/** Null for what is no status. */
export function relayQuotaSnapshot(status: unknown, now: number): RelayQuotaSnapshot | null {
  const { kind, remainingBytes, resetAt, congestion: name, retryAfterMs } = fieldsOf(status);
  if (kind !== 'daily-quota' || !isDailyAmount(remainingBytes) || !isWhole(resetAt) || resetAt <= now) return null;
  const congestion = congestions.get(name);
  const pause = congestion === undefined ? undefined : pauseOf(retryAfterMs);
  const isUsedUp = congestion === undefined && remainingBytes === 0;
  return {
    facts: { mediumRemainingBytes: remainingBytes, resetAt, ...present({ congestion, retryAfterMs: pause }) },
    until: isUsedUp ? resetAt : Math.min(resetAt, now + (pause ?? HOLDS_MS)),
  };
}

/** What a refused reservation tells. */
export function refusedSnapshot(reply: unknown, now: number): RelayQuotaSnapshot {
  const { error, remainingBytes, resetAt, retryAfterMs } = fieldsOf(reply);
  const congestion = congestions.get(error);
  const left = isWhole(remainingBytes) ? remainingBytes : 0;
  const reset = isWhole(resetAt) ? resetAt : now;
  const pause = pauseOf(retryAfterMs);
  const lack = congestion === undefined ? { insufficient: true as const } : { congestion };
  return {
    facts: { mediumRemainingBytes: left, resetAt: reset, ...lack, ...present({ retryAfterMs: pause }) },
    until:
      congestion === undefined && left === 0 && reset > now ? reset : now + ((congestion === undefined ? undefined : pause) ?? HOLDS_MS),
  };
}

export const isLimited = ({ congestion, insufficient, mediumRemainingBytes }: RelayQuotaFacts) =>
  congestion !== undefined || insufficient === true || mediumRemainingBytes === 0;

const BEIJING = 28_800_000;

/** The recovery is told in Beijing's time, wherever the phone is. */
export function relayLimitNotice(facts: RelayQuotaFacts, now: number): { readonly title: string; readonly detail: string } {
  const { relayLimit: words } = deviceCopy();
  const { congestion, mediumRemainingBytes: left, resetAt, retryAfterMs } = facts;
  const times = [resetAt, retryAfterMs === undefined ? 0 : now + retryAfterMs].filter((time) => time > now);
  const time = new Date(Math.min(...times) + BEIJING);
  const recovery = times.length === 0 ? words.noTime : words.recovery(time.toISOString().slice(0, 16).replace('T', ' '));
  const isDaily = congestion === undefined;
  return {
    title: congestion === undefined ? (left === 0 ? words.quotaEmpty : words.quotaLow) : words[congestion],
    detail: words.detail(isDaily, recovery, words.alternatives.wait, true) + (isDaily ? words.remaining(left) : ''),
  };
}

/** The whole of it in one text. */
export function relayLimitText(facts: RelayQuotaFacts, now: number): string {
  const { title, detail } = relayLimitNotice(facts, now);
  return `${title} · ${detail}`;
}

/** Why files do not fit into what is left today: of the first that has no room. Undefined when all have. */
export function relayLackText(facts: RelayQuotaFacts, sizes: readonly number[], now: number): string | undefined {
  let left = facts.mediumRemainingBytes;
  for (const bytes of sizes) {
    if (bytes > left) {
      const then = { ...facts, mediumRemainingBytes: left };
      if (left === 0) return relayLimitText(then, now);
      const size = bytes >= 1_000_000 ? `${(bytes / 1_000_000).toFixed(1)} MB` : `${Math.ceil(bytes / 1000)} KB`;
      return `${deviceCopy().attachments.quotaInsufficient(size)} ${relayLimitNotice(then, now).detail}`;
    }
    left -= bytes;
  }
  return undefined;
}
