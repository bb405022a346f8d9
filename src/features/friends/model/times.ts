// The times that people read beside what others have written. What is no time has no text.
import { isTime } from '../../../../lib/json';
import { formatClock } from '../../../../lib/time-text';

const dayOf = (date: Date) => [date.getFullYear(), date.getMonth() + 1, date.getDate()];

/** Short, for a list: the hour today, "昨天", else the day. Both in milliseconds. */
export function formatConversationTime(at: unknown, now: number): string {
  if (!isTime(at) || at <= 0) return '';
  const date = new Date(at);
  const today = new Date(now);
  const yesterday = new Date(now);
  yesterday.setDate(today.getDate() - 1);
  const day = dayOf(date).join('-');
  if (day === dayOf(today).join('-')) return formatClock(date);
  if (day === dayOf(yesterday).join('-')) return '昨天';
  return date.getFullYear() === today.getFullYear() ? dayOf(date).slice(1).join('-') : day;
}

/** The hour, beside what was said then. */
export const formatTimeOfDay = (at: unknown, locale: string): string =>
  isTime(at) && at > 0 ? new Date(at).toLocaleTimeString(locale, { hour: '2-digit', minute: '2-digit' }) : '';

/** Day and time as the phone's language writes them. */
export function formatDateAndTime(at: unknown, locale: string): string {
  if (!isTime(at) || at <= 0) return '';
  return new Date(at).toLocaleString(locale, { year: 'numeric', month: 'numeric', day: 'numeric', hour: '2-digit', minute: '2-digit' });
}
