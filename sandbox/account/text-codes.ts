// The codes that arrive by text message: six digits for five minutes, one a minute, ten a day.
import { DAY, MINUTE } from '../../lib/clock';
import type { Clock } from '../../lib/clock';
import type { Random } from '../../lib/random';

export interface TextMessage {
  readonly phone: string;
  readonly purpose: string;
  readonly code: string;
}

export interface TextCodes {
  send(phone: string, purpose: string): 'sent' | 'code_send_too_frequent' | 'code_daily_limit';
  /** A right code is used up. */
  check(phone: string, purpose: string, code: string): 'right' | 'invalid_code' | 'code_expired' | 'code_mismatch';
  /** What was sent, newest last. */
  readonly messages: readonly TextMessage[];
}

export function createTextCodes(clock: Clock, random: Random, deliver: (message: TextMessage) => void): TextCodes {
  const messages: TextMessage[] = [];
  // Keyed by purpose and phone, so a new code replaces the one before it for that purpose. The
  // send times below are keyed by phone alone, so all purposes share the ten.
  const waiting = new Map<string, { readonly code: string; readonly sentAt: number }>();
  const sent = new Map<string, number[]>();
  return {
    messages,
    send(phone, purpose) {
      const now = clock.wall();
      // A sliding 24 hours, not a calendar day.
      const today = (sent.get(phone) ?? []).filter((at) => now - at < DAY);
      const last = waiting.get(`${purpose} ${phone}`);
      if (last !== undefined && now - last.sentAt < MINUTE) return 'code_send_too_frequent';
      if (today.length >= 10) return 'code_daily_limit';
      // Padding keeps small numbers at six digits: 0.03125 gives 31250 and so "031250", which the
      // pattern in check requires.
      const code = String(Math.floor(random() * 1_000_000)).padStart(6, '0');
      sent.set(phone, [...today, now]);
      waiting.set(`${purpose} ${phone}`, { code, sentAt: now });
      messages.push({ phone, purpose, code });
      deliver({ phone, purpose, code });
      return 'sent';
    },
    check(phone, purpose, code) {
      if (!/^\d{6}$/.test(code)) return 'invalid_code';
      const found = waiting.get(`${purpose} ${phone}`);
      // A code never sent, already used or too old gets the same answer. At exactly five minutes
      // it still counts.
      if (found === undefined || clock.wall() - found.sentAt > 5 * MINUTE) return 'code_expired';
      // A wrong guess leaves the code waiting; only the right one deletes it.
      if (found.code !== code) return 'code_mismatch';
      waiting.delete(`${purpose} ${phone}`);
      return 'right';
    },
  };
}
