// Accounts and keys as the computer tells of them, unchecked until here, and as they are shown.
import { fieldsOf, idOf, isName, isNumber, isText, isTime, listOf, textOr, trimmedOf } from '../../../lib/json';
import { monthAndDay, formatClock } from '../../../lib/time-text';

interface Quota {
  readonly label: string;
  /** Of what is allowed, from 0 to 1. */
  readonly used: number;
  readonly amount: string;
  readonly level: 'exhausted' | 'warning' | 'fine';
  /** "" when nobody knows. */
  readonly resets: string;
}

export interface ProviderAccount {
  readonly id: string;
  readonly name: string;
  /** Only when somebody has given it one. */
  readonly nickname: string;
  readonly ok: boolean | null;
  readonly expires: string;
  readonly reason: string;
  /** Null for one that is in use. */
  readonly disabledCause: string | null;
  readonly quotas: readonly Quota[];
}

export interface ApiKeyEntry {
  readonly id: string;
  readonly label: string;
  readonly preview: string;
  readonly isCurrent: boolean;
  readonly added: string;
}

export interface OfferedModel {
  readonly id: string;
  readonly label: string;
  readonly selected: boolean;
}

/** Milliseconds or an ISO text; undefined for what is no time. */
function dateOf(at: unknown): Date | undefined {
  const time = isText(at) ? Date.parse(at) : at;
  return isTime(time) ? new Date(time) : undefined;
}
export const dayText = (at: unknown): string => {
  const date = dateOf(at);
  return date === undefined ? '' : monthAndDay(date);
};
export const timeText = (at: unknown): string => {
  const date = dateOf(at);
  return date === undefined ? '' : `${monthAndDay(date)} ${formatClock(date)}`;
};

function quotaOf(value: unknown): readonly Quota[] {
  const { label, window, amount, status } = fieldsOf(value);
  const { used, limit, usedFraction } = fieldsOf(amount);
  if (limit === undefined || limit === null) return [];
  const { label: windowLabel, resetsAt } = fieldsOf(window);
  // A share of something may have more decimals than anybody reads.
  const numberText = (part: unknown) => (isNumber(part) ? String(Math.round(part * 100) / 100) : '?');
  return [
    {
      label: textOr(windowLabel, textOr(label, '')),
      used: isNumber(usedFraction) ? Math.min(1, Math.max(0, usedFraction)) : 0,
      amount: `${numberText(used)}/${numberText(limit)}`,
      level: status === 'exhausted' || status === 'warning' ? status : 'fine',
      resets: timeText(resetsAt),
    },
  ];
}

/** An entry without an id could not be named to the computer: it is left out. */
export function accountsOf(list: readonly unknown[]): readonly ProviderAccount[] {
  return list.flatMap((value) => {
    const { id: given, nickname, identityKey, ok, expiresAt, reason, disabledCause, report } = fieldsOf(value);
    const id = idOf(given);
    if (id === '') return [];
    return {
      id,
      name: trimmedOf(nickname) || trimmedOf(identityKey) || `#${id}`,
      nickname: trimmedOf(nickname),
      ok: typeof ok === 'boolean' ? ok : null,
      expires: timeText(expiresAt),
      reason: textOr(reason, ''),
      disabledCause: textOr(disabledCause, null),
      quotas: listOf(fieldsOf(report)['limits']).flatMap(quotaOf),
    };
  });
}

export function keysOf(list: readonly unknown[]): readonly ApiKeyEntry[] {
  return list.flatMap((value) => {
    const { id: given, label, preview, isCurrent, addedAt } = fieldsOf(value);
    const id = idOf(given);
    if (id === '') return [];
    return { id, label: trimmedOf(label), preview: textOr(preview, ''), isCurrent: isCurrent === true, added: dayText(addedAt) };
  });
}

export function offeredModelsOf(list: readonly unknown[]): readonly OfferedModel[] {
  return list.flatMap((value) => {
    const { id, label, selected } = fieldsOf(value);
    return isName(id) ? { id, label: trimmedOf(label), selected: selected === true } : [];
  });
}

/** The key as it is sent; null for what no provider would take. */
export function keyOf(text: string): string | null {
  const key = text.trim();
  return key === '' || /[\r\n]|^[$!]/.test(key) ? null : key;
}
