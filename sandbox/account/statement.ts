// What an account's credits went to and came from, newest first. The past is made up, and the same for the same person.
import { HOUR } from '../../lib/clock';
import { createSeededRandom } from '../../lib/random';
import type { Person } from './people';

const MICRO = 1_000_000;

const scenes = [
  { key: 'ai_usage', reason: 'Tidewater 3 · 对话', most: 1.8 },
  { key: 'ai_tokens', reason: '瀚海 Max · 对话', most: 0.6 },
  { key: 'app_create', reason: '云端 App「库存助手」', most: 9 },
  { key: 'proof_storage', reason: '云存储 2.4 GB', most: 0.3 },
  { key: 'gift_card', reason: '送给周远的礼品卡', most: 4 },
  { key: undefined, reason: '旧账单', most: 0.2 },
];

export interface StatementEntry {
  readonly statement_id: string;
  readonly meter_key?: string;
  readonly reason?: string;
  readonly occurred_at: string;
  /** Spent credits are positive. */
  readonly amount_ucr: number;
  readonly balance_after_ucr: number;
}

/** Ends at today's balance; the last few entries are of the year before. */
export function pastStatement({ id, balanceMicroCredits }: Person, count: number, now: number): readonly StatementEntry[] {
  const chance = createSeededRandom(id);
  let balance = Number(balanceMicroCredits);
  return Array.from({ length: count }, (_, at) => {
    const isRecharge = at % 40 === 37;
    // Most of it is talk.
    const { key, reason, most } = scenes[chance() < 0.6 ? 0 : Math.floor(chance() * scenes.length)] ?? { key: '', reason: '', most: 1 };
    const amount = isRecharge ? -300 * MICRO : Math.round(chance() * most * MICRO);
    const age = at < count - 3 ? at * 5.3 * HOUR : 400 * 24 * HOUR + at * HOUR;
    const entry = {
      statement_id: `st-${id}-${count - at}`,
      ...(isRecharge ? { meter_key: 'recharge', reason: '微信支付' } : { ...(key === undefined ? {} : { meter_key: key }), reason }),
      occurred_at: new Date(now - age).toISOString(),
      amount_ucr: amount,
      balance_after_ucr: balance,
    };
    balance += amount;
    return entry;
  });
}
