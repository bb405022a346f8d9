/** Counts who still needs what. A key without a lease is free. */
export interface Leases {
  /** The result gives the lease back, once. */
  take(key: string): () => void;
  has(key: string): boolean;
  readonly size: number;
}

export function createLeases(): Leases {
  const counts = new Map<string, number>();
  return {
    take(key) {
      counts.set(key, (counts.get(key) ?? 0) + 1);
      let held = true;
      return () => {
        if (!held) return;
        held = false;
        const left = (counts.get(key) ?? 0) - 1;
        if (left > 0) counts.set(key, left);
        else counts.delete(key);
      };
    },
    has: (key) => counts.has(key),
    get size() {
      return counts.size;
    },
  };
}
