// Where speech is cut into pieces, so that the first words are written while the next are spoken.

export const POLL_MS = 120;
const SPEECH_DB = -45;
const SPOKEN_MS = 600;
const PAUSE_MS = 700;
const LONGEST_MS = 110_000;
const SHORTEST_MS = 400;

/** What was heard of a piece: how long somebody spoke, and how long nobody has since. */
export interface Heard {
  readonly since: number;
  readonly spokenMs: number;
  readonly pauseMs: number;
}

export const beginHearing = (now: number): Heard => ({ since: now, spokenMs: 0, pauseMs: 0 });

export const hear = ({ since, spokenMs, pauseMs }: Heard, decibels: number): Heard =>
  decibels >= SPEECH_DB ? { since, spokenMs: spokenMs + POLL_MS, pauseMs: 0 } : { since, spokenMs, pauseMs: pauseMs + POLL_MS };

/** Where no level is known nothing counts as speech, so nothing is cut. */
export const isComplete = ({ since, spokenMs, pauseMs }: Heard, now: number): boolean =>
  spokenMs >= SPOKEN_MS && (pauseMs >= PAUSE_MS || now - since >= LONGEST_MS);

/** A shorter one is a slip of the finger. */
export const isWorthWriting = ({ since }: Heard, now: number): boolean => now - since >= SHORTEST_MS;

/** From 0 to 1, to be drawn. */
export const levelOf = (decibels: number): number => Math.min(1, Math.max(0, (decibels + 60) / 60));
