import { createListeners, type Listeners } from '../../../lib/listeners';
import type { OtherPages } from './port';

/** Answers how to open one more page; all of them hear each other. */
export function createMemoryPages(): () => OtherPages {
  const pages = new Set<Listeners<string>>();
  return () => {
    const here = createListeners<string>();
    pages.add(here);
    return {
      tell(word) {
        for (const page of pages) if (page !== here) void Promise.resolve(word).then(page.tell);
      },
      subscribe: here.add,
    };
  };
}
