// What follows when the line of events breaks: it is opened again twice, then the connection itself is looked at.

interface LineError {
  /** How many in a row, this one included. A line that has lasted begins a new count. */
  readonly count: number;
  /** The computer does not know this phone's token. */
  readonly isRefused: boolean;
  /** The road under the line is gone. */
  readonly isRoadDead: boolean;
}

const SOON_MS = 200;
const LATER_MS = 800;
const RETRIES = 2;

export function afterLineError({ count, isRefused, isRoadDead }: LineError): { readonly next: 'open' | 'recover'; readonly ms: number } {
  const ms = count === 1 || isRefused || isRoadDead ? SOON_MS : LATER_MS;
  return { next: isRefused || isRoadDead || count > RETRIES ? 'recover' : 'open', ms };
}
