// What a credit statement shows of its entries: pages put together, the month summed up, amounts and times in words.
//
// The account service counts in micro-credits, and a positive amount left the wallet.
import { fieldsOf, isNumber, numberOr, textOr } from '../../../lib/json';
import { entryOf } from '../../../lib/records';
import { monthAndDay, formatClock, twoDigits } from '../../../lib/time-text';
import {
  formatCreditsValue,
  formatSignedCreditsUcr,
  statementFlow,
  ucrToCredits,
} from '../../features/control-plane/clients/model/credits';

export interface StatementEntry {
  /** A number or a text for the service; the same as text. */
  readonly id: string;
  /** What was paid for, or where credits came from; empty when the service does not say. */
  readonly scene: string;
  readonly occurredAt: string;
  readonly amount: number;
  readonly balanceAfter: number;
  readonly reason: string;
  readonly app: string;
}

interface StatementPage {
  readonly items: readonly unknown[];
  readonly has_more: boolean;
  readonly next_cursor: string;
}

export interface MergedStatement {
  readonly items: readonly StatementEntry[];
  readonly hasMore: boolean;
  readonly nextCursor: string;
}

const labelOf = (value: unknown) => (isNumber(value) ? String(value) : textOr(value, ''));
const amountOf = (value: unknown) => numberOr(value, NaN);

function readEntry(value: unknown): StatementEntry {
  const entry = fieldsOf(value);
  return {
    id: labelOf(entry['statement_id']),
    scene: textOr(entry['meter_key'], ''),
    occurredAt: textOr(entry['occurred_at'], ''),
    amount: numberOr(entry['amount_ucr'], 0),
    balanceAfter: amountOf(entry['balance_after_ucr']),
    reason: textOr(entry['reason'], ''),
    app: labelOf(entry['app_id']),
  };
}

/** An entry that is there already stays where it is. */
export function mergeStatementPage(shown: readonly StatementEntry[], page: StatementPage): MergedStatement {
  const items = new Map(shown.map((entry) => [entry.id, entry]));
  for (const entry of page.items.map(readEntry)) if (!items.has(entry.id)) items.set(entry.id, entry);
  return { items: [...items.values()], hasMore: page.has_more, nextCursor: page.next_cursor };
}

const scenes = {
  ai_usage: 'AI 调用',
  ai_tokens: 'AI 调用',
  app_create: '云端 App 创建',
  monthly_rent: '云端 App 月租',
  recharge: '充值',
  signup_grant: '注册赠送',
  app_tip: '打赏',
  admin_adjust: '人工调整',
};

export function sceneLabel(scene: string): string {
  if (scene === '') return '其他';
  return entryOf<string>(scenes, scene) ?? (scene.startsWith('proof_') ? '按量计费' : scene);
}

export interface Scene {
  readonly key: string;
  readonly label: string;
}

/** In the order in which they first appear. */
export const collectScenes = (entries: readonly StatementEntry[]): readonly Scene[] =>
  [...new Set(entries.map(({ scene }) => scene))].filter((key) => key !== '').map((key) => ({ key, label: sceneLabel(key) }));

export const filterByScene = (entries: readonly StatementEntry[], key: string | null): readonly StatementEntry[] =>
  key ? entries.filter(({ scene }) => scene === key) : entries;

export const currentMonthKey = (now: Date): string => `${now.getFullYear()}-${twoDigits(now.getMonth() + 1)}`;

/** The month in which something happened, by the phone's own time; null when that cannot be told. */
function monthKeyOf(text: string): string | null {
  const at = new Date(text);
  return Number.isNaN(at.getTime()) ? null : currentMonthKey(at);
}

export function monthLabel(key: string): string {
  const [, year, month] = /^(\d{4})-(\d{2})$/.exec(key) ?? [];
  return year === undefined ? key : `${year} 年 ${Number(month)} 月`;
}

/** Within the year of `now` with the time of day, else with the year. */
export function formatStatementTime(text: string, now: Date): string {
  const at = new Date(text);
  if (Number.isNaN(at.getTime())) return text;
  return at.getFullYear() === now.getFullYear() ? `${monthAndDay(at)} ${formatClock(at)}` : `${at.getFullYear()}-${monthAndDay(at)}`;
}

export function formatCredits(credits: number): string {
  const text = formatCreditsValue(credits);
  return text === '—' ? text : new Intl.NumberFormat('zh-CN', { maximumFractionDigits: 6 }).format(Number(text));
}

export const formatStatementAmount = (microcredits: number): string => formatSignedCreditsUcr(microcredits, formatCredits);

interface SceneTotal extends Scene {
  /** In micro-credits, with the sign of an amount. */
  readonly net: number;
  readonly count: number;
}

interface MonthSummary {
  readonly spent: number;
  readonly received: number;
  /** The largest first. */
  readonly byScene: readonly SceneTotal[];
}

export function summarizeMonth(entries: readonly StatementEntry[], month: string): MonthSummary {
  const totals = { spent: 0, received: 0, zero: 0 };
  const byScene = new Map<string, SceneTotal>();
  for (const { scene: key, occurredAt, amount } of entries) {
    if (monthKeyOf(occurredAt) !== month) continue;
    totals[statementFlow(amount)] += Math.abs(amount);
    const { net, count } = byScene.get(key) ?? { net: 0, count: 0 };
    byScene.set(key, { key, label: sceneLabel(key), net: net + amount, count: count + 1 });
  }
  return {
    spent: ucrToCredits(totals.spent),
    received: ucrToCredits(totals.received),
    byScene: [...byScene.values()].sort((a, b) => Math.abs(b.net) - Math.abs(a.net)),
  };
}
