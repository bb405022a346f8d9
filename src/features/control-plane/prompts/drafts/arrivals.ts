// What is on its way into a draft: picked files and spoken words. They belong to the draft, so sending it waits for them.
import { createListeners } from '../../../../../lib/listeners';

interface Draft {
  readonly ownerKey: string;
  readonly key: string;
}

type What = 'files' | 'words';

export function createArrivals() {
  const changed = createListeners<void>();
  const awaited = new Set<{ readonly draft: Draft; readonly what: What; readonly came: Promise<boolean> }>();
  const of = ({ ownerKey, key }: Draft) => Array.from(awaited).filter(({ draft }) => draft.ownerKey === ownerKey && draft.key === key);

  return {
    /** Answers `work` itself, whose failure its caller tells. */
    expect<T>(draft: Draft, what: What, work: Promise<T>): Promise<T> {
      const came = work.then(
        () => true,
        () => false,
      );
      const arrival = { draft, what, came };
      awaited.add(arrival);
      changed.tell();
      void came.then(() => {
        awaited.delete(arrival);
        changed.tell();
      });
      return work;
    },
    isExpected: (draft: Draft, what: What): boolean => of(draft).some((one) => one.what === what),
    subscribe: (listener: () => void) => changed.add(listener),
    /** Settles when nothing is on its way any more. False when something did not come, of which the user is told. */
    async allThere(draft: Draft): Promise<boolean> {
      for (let [next] = of(draft); next !== undefined; [next] = of(draft)) if (!(await next.came)) return false;
      return true;
    },
  };
}
