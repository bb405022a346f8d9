// What waits for a mini app's page. A page that has taken something says so; without that the next document of the app gets it.
import type { JsonRecord } from '../../../../lib/json';

/** A short request to an app: of the computer, or of another app. */
export interface Intent {
  readonly type: string;
  readonly payload?: JsonRecord;
}

export interface Letter {
  readonly id: string;
  readonly intent: Intent;
  readonly expiresAt: number;
  /** The document that has it, and has not said so yet. */
  readonly takenBy: number | null;
}

export type Mail = readonly Letter[];

const INTENT_TTL_MS = 60_000;
const INTENT_QUEUE_LIMIT = 32;

export const freshMail = (mail: Mail, now: number): Mail => mail.filter(({ expiresAt }) => expiresAt > now);

/** The newest ones stay, also when an older one is with a page. */
export function withLetter(mail: Mail, letter: Pick<Letter, 'id' | 'intent'>, now: number): Mail {
  return [...mail, { ...letter, expiresAt: now + INTENT_TTL_MS, takenBy: null }].slice(-INTENT_QUEUE_LIMIT);
}

export const takenBy = (mail: Mail, document: number): Mail =>
  mail.map((letter) => (letter.takenBy === null ? { ...letter, takenBy: document } : letter));

export const acknowledged = (mail: Mail, ids: readonly unknown[], document: number): Mail =>
  mail.filter((letter) => letter.takenBy !== document || !ids.includes(letter.id));

export const released = (mail: Mail, document: number): Mail =>
  mail.map((letter) => (letter.takenBy === document ? { ...letter, takenBy: null } : letter));
