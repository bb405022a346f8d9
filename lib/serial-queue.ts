// Work that must not interleave: one piece after another, in the order of the calls.

export interface SerialQueue {
  /** Starts `work` when all earlier work has settled. A failure reaches its caller only. */
  run<T>(work: () => T | Promise<T>): Promise<T>;
  /** Settles when everything queued so far has settled. */
  idle(): Promise<void>;
}

export function createSerialQueue(): SerialQueue {
  let tail: Promise<unknown> = Promise.resolve();
  return {
    run(work) {
      const result = tail.then(work);
      tail = result.catch(() => undefined);
      return result;
    },
    async idle() {
      await tail;
    },
  };
}

/** One queue per key; a key without work costs nothing. */
export function createKeyedQueue<Key>(): { run<T>(key: Key, work: () => T | Promise<T>): Promise<T> } {
  const tails = new Map<Key, Promise<unknown>>();
  return {
    run(key, work) {
      const result = (tails.get(key) ?? Promise.resolve()).then(work);
      const tail = result
        .catch(() => undefined)
        .then(() => {
          if (tails.get(key) === tail) tails.delete(key);
        });
      tails.set(key, tail);
      return result;
    },
  };
}
