// What follows when the line of events has ended by itself.
//
//   its road is gone, or the phone was refused ──────────────────────────────▶ a road is looked for
//   else: 0.2 s ──▶ the same line again ──▶ 0.8 s ──▶ once more ──▶ 0.8 s ──▶ a road is looked for

interface LostLine {
  /** How many in a row, this one included. A line that has lasted begins a new count. */
  readonly count: number;
  /** The computer does not know this phone's token. */
  readonly isRefused: boolean;
  /** Whether its road is still there. "home": it ran over the home network, and mostly there is another way at once. */
  readonly road: 'there' | 'gone' | 'home';
}

interface Step {
  readonly next: 'open' | 'search';
  readonly ms: number;
}

const SOON_MS = 200;
const LATER_MS = 800;
const RETRIES = 2;

export function afterLostLine({ count, isRefused, road }: LostLine): Step {
  if (isRefused || road !== 'there') return { next: 'search', ms: road === 'home' && count === 1 ? 0 : SOON_MS };
  return { next: count > RETRIES ? 'search' : 'open', ms: count === 1 ? SOON_MS : LATER_MS };
}
