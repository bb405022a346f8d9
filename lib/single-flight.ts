// One piece of work for all who ask for the same thing at the same time.
import { abortError, abortReason } from './coded-error';

export interface SingleFlight<Key> {
  /** Joins the running work of `key`, or starts it. The waiter leaves when its own signal aborts; the work goes on for the others. */
  join<T>(key: Key, start: (signal: AbortSignal) => Promise<T>, waiter?: AbortSignal): Promise<T>;
  has(key: Key): boolean;
}

interface Flight {
  readonly result: Promise<unknown>;
  readonly controller: AbortController;
  waiters: number;
}

/** With `abortWhenLeft` the work is aborted when its last waiter has left; a later call then starts anew. */
export function createSingleFlight<Key>(options: { readonly abortWhenLeft?: boolean } = {}): SingleFlight<Key> {
  const flights = new Map<Key, Flight>();

  const begin = (key: Key, start: (signal: AbortSignal) => Promise<unknown>): Flight => {
    const controller = new AbortController();
    const forget = () => {
      if (flights.get(key) === flight) flights.delete(key);
    };
    const flight: Flight = { controller, waiters: 0, result: Promise.resolve(controller.signal).then(start).finally(forget) };
    flight.result.catch(() => undefined);
    flights.set(key, flight);
    return flight;
  };

  return {
    has: (key) => flights.has(key),
    async join<T>(key: Key, start: (signal: AbortSignal) => Promise<T>, waiter?: AbortSignal): Promise<T> {
      if (waiter?.aborted === true) throw abortReason(waiter);
      const flight = flights.get(key) ?? begin(key, start);
      flight.waiters++;
      let leave = () => undefined as void;
      const left = new Promise<never>((_, reject) => {
        leave = () => {
          flight.waiters--;
          if (flight.waiters === 0 && options.abortWhenLeft === true && flights.get(key) === flight) {
            flights.delete(key);
            flight.controller.abort(abortError('request_aborted'));
          }
          reject(abortReason(waiter));
        };
      });
      waiter?.addEventListener('abort', leave, { once: true });
      try {
        return (await Promise.race([flight.result, left])) as T;
      } finally {
        waiter?.removeEventListener('abort', leave);
      }
    },
  };
}
