// What a login code on a computer's screen says.
import { formatClock } from '../../../../lib/time-text';

const LINK = 'zezovur://qr-login';

/** The ticket of a code: a link with it, or the bare ticket. Null for any other code. */
export function parseQrTicketId(text: string): string | null {
  const code = text.trim();
  if (!code.toLowerCase().startsWith(LINK)) return /^[\w-]{8,256}$/.test(code) ? code : null;
  const query = code.includes('?') ? code.slice(code.indexOf('?') + 1) : '';
  const value = query.split('&').find((part) => part.startsWith('t='));
  try {
    return decodeURIComponent(value?.slice(2) ?? '').trim() || null;
  } catch {
    return null;
  }
}

/** Hours and minutes of a time in seconds; empty when it is none. */
export function formatScannedAt(seconds: number): string {
  const time = new Date(seconds * 1000);
  return Number.isNaN(time.getTime()) ? '' : formatClock(time);
}
