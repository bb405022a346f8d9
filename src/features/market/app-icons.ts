// The icons of the computer's mini apps, each as soon as somebody shows its app. They stand in the store and go with the computer; the
// phone keeps them for the next start.
import { fieldsOf } from '../../../lib/json';
import { lastingRead } from '../../../lib/lasting-read';
import { entryOf, withEntry } from '../../../lib/records';
import { createSerialQueue } from '../../../lib/serial-queue';
import { createSingleFlight } from '../../../lib/single-flight';
import type { AppIcon, ExtItem } from '../control-plane/clients/model/mini-app-records';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { classifyExtIcon } from './model/app-icon';
import { keptIcons, rowsOfIcons } from './model/kept-icons';

interface AppIcons {
  /** Brings the icon of this version of the app, unless it is there. */
  loadAppIcon(app: ExtItem): Promise<void>;
}

const AT_ONCE = 3;
const MOST_KEPT = 128;

export function createAppIcons({ cacheOwner, deps, domains, read, submit, subscribe }: Core, ask: Ask<'computer'>): AppIcons {
  const flights = createSingleFlight<string>();
  const queues = Array.from({ length: AT_ONCE }, createSerialQueue);
  let turn = 0;

  /** Null for an app that has none. */
  const fetchIcon = async (id: string, isLeft: () => boolean): Promise<AppIcon | null> => {
    try {
      return classifyExtIcon(await lastingRead(() => ask.computer.read((calls) => calls.fetchExtIcon(id)), isLeft));
    } catch (error) {
      if (fieldsOf(error)['status'] === 404) return null;
      throw error;
    }
  };

  const restore = async () => {
    const owner = cacheOwner();
    if (owner === null) return;
    const kept = keptIcons(await deps.storage.loadAppIcons(owner));
    await submit([
      domains.catalog.update(
        ({ appIcons }) => ({ appIcons: { ...kept, ...appIcons } }),
        () => cacheOwner() === owner,
      ),
    ]);
  };
  let known = cacheOwner();
  subscribe(() => {
    const owner = cacheOwner();
    if (owner === known) return;
    known = owner;
    restore().catch(() => undefined);
  });

  const saving = createSerialQueue();
  let saved: unknown;
  const save = async (owner: string | null) => {
    const { appIcons } = read();
    if (owner === null || cacheOwner() !== owner || appIcons === saved) return;
    saved = appIcons;
    await deps.storage.saveAppIcons(owner, rowsOfIcons(appIcons));
  };

  return {
    async loadAppIcon({ id, mobileContentHash, version: appVersion }) {
      const version = mobileContentHash || appVersion;
      if (entryOf(read().appIcons, id)?.version === version) return;
      const owner = cacheOwner();
      const isOwn = () => cacheOwner() === owner;
      await flights.join(
        JSON.stringify([owner, id, version]),
        () =>
          queues[turn++ % AT_ONCE]?.run(async () => {
            if (!isOwn()) return;
            const icon = await fetchIcon(id, () => !isOwn());
            await submit([
              domains.catalog.update(({ appIcons }) => {
                const icons = Object.entries(withEntry(appIcons, id, { version, icon }));
                return { appIcons: Object.fromEntries(icons.slice(-MOST_KEPT)) };
              }, isOwn),
            ]);
            // Several come one after another: what the first of them did not yet hold is saved together.
            saving.run(() => save(owner)).catch(() => undefined);
          }) ?? Promise.resolve(),
      );
    },
  };
}
