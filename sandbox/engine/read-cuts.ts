// Points in the engine's log at which several reads agree: each keeps the facts as they were.
import type { MobileReadCut } from '../../shared/agent-contract/mobile-sync/envelope';

interface ReadCuts<Facts> {
  take(cut: Omit<MobileReadCut, 'id' | 'expiresAt'>, kept: Facts): MobileReadCut;
  /** Undefined once it is forgotten or too old. */
  find(id: string): { readonly cut: MobileReadCut; readonly kept: Facts } | undefined;
  clear(): void;
}

export function createReadCuts<Facts>(now: () => number, lifetimeMs = 120_000, keep = 32): ReadCuts<Facts> {
  const cuts = new Map<string, { readonly cut: MobileReadCut; readonly kept: Facts }>();
  let taken = 0;
  return {
    take(place, kept) {
      const cut = { ...place, id: `cut-${place.boot}-${taken++}`, expiresAt: now() + lifetimeMs };
      cuts.set(cut.id, { cut, kept });
      const [oldest] = cuts.keys();
      if (cuts.size > keep && oldest !== undefined) cuts.delete(oldest);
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
