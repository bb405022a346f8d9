/*
 * Records addresses in call order instead of opening them; one that the given predicate turns down
 * rejects and is not recorded.
 */
import type { Links } from './port';

/** Opens nothing and keeps the addresses. */
export function createMemoryLinks(opens: (url: string) => boolean = () => true): Links & { readonly opened: readonly string[] } {
  const opened: string[] = [];
  return {
    opened,
    canOpen: async (url) => opens(url),
    async open(url) {
      if (!opens(url)) throw new Error('nothing opens this address');
      opened.push(url);
    },
  };
}
