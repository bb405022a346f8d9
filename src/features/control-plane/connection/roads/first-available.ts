/** The first value that is not null, in the order in which the candidates settle; null when there is none. A failure counts as null. */
export function firstAvailable<T>(candidates: readonly Promise<T | null>[]): Promise<T | null> {
  return new Promise((resolve) => {
    let left = candidates.length;
    if (left === 0) resolve(null);
    const settle = (value: T | null) => {
      left--;
      if (value !== null || left === 0) resolve(value);
    };
    for (const candidate of candidates) {
      candidate.then(settle, () => {
        settle(null);
      });
    }
  });
}
