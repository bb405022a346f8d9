// The bad network, as rules: which requests meet which trouble, how often and how likely.
import type { Random } from '../../lib/random';
import { pathFits } from './path-fits';
import type { Door } from './request-log';

interface Answer {
  readonly status: number;
  readonly headers?: Readonly<Record<string, string>>;
  readonly body?: string;
}

interface Trouble {
  /** Takes this long on the way, and by chance up to `jitterMs` longer, so that requests overtake each other. */
  readonly delayMs?: number;
  readonly jitterMs?: number;
  /** Waits on the way until the rule is taken back. */
  readonly held?: boolean;
  /** The work is done, and the answer takes this long on its way back. */
  readonly replyMs?: number;
  /** Never arrives; or the work is done and its reply never comes back. */
  readonly lose?: 'request' | 'reply';
  /** Arrives twice; the asker hears the first answer. */
  readonly repeat?: boolean;
  /** Arrives, and the line stays open without a word. */
  readonly silent?: boolean;
  /** Answers in the peer's place, which never hears of it. */
  readonly answer?: Answer;
  /** Does its work, and the asker hears this instead of what the peer says. */
  readonly instead?: Answer;
  /** Both ways no faster than this. */
  readonly bytesPerSecond?: number;
  /** The peer answers with the whole file where a part of it was asked for. */
  readonly ignoresRange?: boolean;
  /** One byte in the middle of the answer is another one. */
  readonly damaged?: boolean;
  /** The body's first piece takes this long. */
  readonly firstPieceMs?: number;
  /** Every piece of the body arrives so long after it was said. */
  readonly pieceMs?: number;
  /** Leaves pieces of the body out, or says them twice: the one at a place, from 0, or all that contain a text. */
  readonly dropPiece?: number | string;
  readonly repeatPiece?: number | string;
  /** Cuts the body into pieces of so many bytes, in the middle of characters too. */
  readonly pieceBytes?: number;
  /** Breaks the line after so many pieces of the body. */
  readonly cutAfter?: number;
  /** Keeps the line open after so many pieces of the body, but says nothing more. */
  readonly muteAfter?: number;
}

export interface FaultRule extends Trouble {
  readonly door?: Door;
  readonly computer?: string;
  readonly method?: string;
  /** A text that the path with its query contains. */
  readonly path?: string;
  /** How many requests it meets before it is gone. Default: all. */
  readonly times?: number;
  /** How likely it meets each, from 0 to 1. Default: surely. */
  readonly chance?: number;
}

export interface FaultTarget {
  readonly door: Door;
  readonly computer?: string;
  readonly method: string;
  readonly path: string;
}

export interface Faults {
  /** Adds a rule; the result takes it back, and lets go on what it holds. Of two rules that meet one request, the later decides. */
  add(rule: FaultRule): () => void;
  list(): readonly FaultRule[];
  clear(): void;
  /** What one request meets. Counts it. `release` settles when a rule that holds it is taken back. */
  meet(target: FaultTarget): Trouble & { readonly release?: Promise<void> };
}

export function createFaults(random: Random): Faults {
  let rules: { readonly rule: FaultRule; left: number; readonly over: Promise<void>; readonly end: () => void }[] = [];
  return {
    add(rule) {
      let end = () => {};
      const over = new Promise<void>((resolve) => (end = resolve));
      const entry = { rule, left: rule.times ?? Infinity, over, end };
      rules.push(entry);
      return () => {
        end();
        rules = rules.filter((other) => other !== entry);
      };
    },
    list: () => rules.map(({ rule }) => rule),
    clear() {
      for (const { end } of rules) end();
      rules = [];
    },
    meet(target) {
      let trouble: ReturnType<Faults['meet']> = {};
      for (const entry of rules) {
        const { door, computer, method, path, times: _times, chance = 1, ...what } = entry.rule;
        if (door !== undefined && door !== target.door) continue;
        if (computer !== undefined && computer !== target.computer) continue;
        if (method !== undefined && method !== target.method) continue;
        if (path !== undefined && !pathFits(target.path, path)) continue;
        if (chance < 1 && random() >= chance) continue;
        entry.left--;
        trouble = { ...trouble, ...what, ...(what.held === true && { release: entry.over }) };
      }
      rules = rules.filter(({ left }) => left > 0);
      return trouble;
    },
  };
}
