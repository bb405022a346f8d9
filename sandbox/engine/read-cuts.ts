// Points in the engine's log at which several reads agree: each keeps the facts as they were.
import type { MobileReadCut } from '../../shared/agent-contract/mobile-sync/envelope';

interface ReadCuts<Facts> {
  take(cut: Omit<MobileReadCut, 'id' | 'expiresAt'>, kept: Facts): MobileReadCut;
  /** Undefined once it is forgotten or too old. */
  find(id: string): { readonly cut: MobileReadCut; readonly kept: Facts } | undefined;
  clear(): void;
}

const LIFETIME_MS = 120_000;
const MOST_KEPT = 32;

export function createReadCuts<Facts>(now: () => number): ReadCuts<Facts> {
  const cuts = new Map<string, { readonly cut: MobileReadCut; readonly kept: Facts }>();
  let taken = 0;
  return {
    take(place, kept) {
      const cut = { ...place, id: `cut-${place.boot}-${taken++}`, expiresAt: now() + LIFETIME_MS };
      cuts.set(cut.id, { cut, kept });
      const [oldest] = cuts.keys();
      if (cuts.size > MOST_KEPT && oldest !== undefined) cuts.delete(oldest);
      return cut;
    },
    find(id) {
      const found = cuts.get(id);
      return found !== undefined && found.cut.expiresAt > now() ? found : undefined;
    },
    clear() {
      cuts.clear();
    },
  };
}
