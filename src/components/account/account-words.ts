// Phone numbers and times as lists and cards show them.

/** The account service's word for an account without a phone number. */
const placeholder = 'Orvo account';

export function maskAccountPhone(text: string): string {
  const trimmed = text.trim();
  if (trimmed === '' || trimmed === placeholder) return '未绑定手机号';
  const digits = trimmed.replace(/\D/g, '');
  return trimmed.includes('@') || digits.length < 7 ? trimmed : `${digits.slice(0, 3)}****${digits.slice(-4)}`;
}

/** How long ago something has happened that is over: by another clock it may lie in the future. */
export const formatAge = (time: string, now: number): string => formatRelativeTime(Math.min(Date.parse(time), now), now);

/** How long ago, or in how long: each unit is rounded from the one before it. */
export function formatRelativeTime(time: string | number, now: number): string {
  const minutes = Math.round((new Date(time).getTime() - now) / 60_000);
  if (!Number.isFinite(minutes)) return '未知';
  if (minutes === 0) return '刚刚';
  const hours = Math.round(minutes / 60);
  const days = Math.round(hours / 24);
  const inWords = (count: number, unit: string) => `${Math.abs(count)}${unit}${count < 0 ? '前' : '后'}`;
  if (Math.abs(minutes) < 60) return inWords(minutes, '分钟');
  return Math.abs(hours) < 24 ? inWords(hours, '小时') : inWords(days, '天');
}
