// The mini apps of the chosen computer, as it last listed them. They stand in the store for whoever names or opens them.
import { createSingleFlight } from '../../../../lib/single-flight';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';

interface Apps {
  /** Asks the computer again, unless it has just answered. */
  refreshApps(): Promise<void>;
}

/** A list of this age is new enough. */
const FRESH_MS = 5000;

export function createApps({ cacheOwner, clock, domains, submit }: Core, ask: Ask<'computer'>): Apps {
  const reads = createSingleFlight<string | null>();
  let newest: { readonly owner: string | null; readonly at: number } | undefined;

  const read = async (owner: string | null) => {
    const items = await ask.computer.read((calls) => calls.listExt());
    const apps = items.map(({ id, name }) => ({ id, name, installed: true }));
    const { status } = await submit([
      domains.catalog.update(
        () => ({ apps }),
        () => cacheOwner() === owner,
      ),
    ]);
    if (status === 'committed') newest = { owner, at: clock.monotonic() };
  };

  return {
    async refreshApps() {
      const owner = cacheOwner();
      if (newest?.owner === owner && clock.monotonic() - newest.at < FRESH_MS) return;
      await reads.join(owner, () => read(owner));
    },
  };
}
