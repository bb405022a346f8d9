// What others want of the app. The phone hands each intent over as soon as the page has loaded; some pages listen later than that, and
// others only ask. So one that nobody has heard stays here until somebody does, and only then the phone may forget it.
import { type JsonRecord, listOf } from '../../../../lib/json';
import { listen } from './emit';
import { ask, listening, tell } from './line';

interface Letter {
  readonly id: string;
  readonly detail: JsonRecord;
}

const EVENT = 'orvo.intent';
/** As many as the phone keeps. */
const MOST_KEPT = 32;

/** The phone draws it for each document; only what carries it is for this one. */
let generation: number | null = null;
let unheard: readonly Letter[] = [];

const acknowledge = (ids: readonly unknown[]) => {
  if (ids.length > 0) tell('intentAck', { ids, gen: generation });
};

/** Whoever listens has read what the event carries. */
function isHeard({ detail }: Letter): boolean {
  let isRead = false;
  const event = new CustomEvent(EVENT);
  Object.defineProperty(event, 'detail', {
    get() {
      isRead = true;
      return detail;
    },
  });
  window.dispatchEvent(event);
  return isRead;
}

function offer(letters: readonly Letter[]): void {
  unheard = [];
  const heard = new Set(letters.filter(isHeard));
  unheard = letters.filter((letter) => !heard.has(letter)).slice(-MOST_KEPT);
  acknowledge(Array.from(heard, ({ id }) => id));
}

export function onIntent(listener: unknown): () => void {
  const stop = listen(EVENT, listener);
  void Promise.resolve().then(() => {
    offer(unheard);
  });
  return stop;
}

export async function pendingIntents(): Promise<readonly unknown[]> {
  await listening();
  const { ok, intents, ids, gen } = await ask('pendingIntents', { gen: generation });
  const kept = unheard;
  unheard = [];
  acknowledge([...kept.map(({ id }) => id), ...(ok && gen === generation ? listOf(ids) : [])]);
  return [...kept.map(({ detail: { type, ...payload } }) => ({ type, payload })), ...(ok ? listOf(intents) : [])];
}

export function startIntents(): void {
  Object.assign(window, {
    __orvoIntentGeneration(told: unknown) {
      if (typeof told === 'number') generation = told;
    },
    __orvoDeliverIntent(detail: JsonRecord, id: string, gen: unknown) {
      if (gen === generation) offer([...unheard, { id, detail }]);
    },
  });
}
