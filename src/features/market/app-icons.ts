// The icons of the computer's mini apps, each as soon as somebody shows its app. They stand in the store and go with the computer.
import { fieldsOf } from '../../../lib/json';
import { lastingRead } from '../../../lib/lasting-read';
import { entryOf, withEntry } from '../../../lib/records';
import { createSerialQueue } from '../../../lib/serial-queue';
import { createSingleFlight } from '../../../lib/single-flight';
import type { AppIcon, ExtItem } from '../control-plane/clients/model/mini-app-records';
import type { Core } from '../control-plane/runtime/core';
import type { Ask } from '../control-plane/runtime/services';
import { appIconOf } from './model/app-icon';

interface AppIcons {
  /** Brings the icon of this version of the app, unless it is there. */
  loadAppIcon(app: ExtItem): Promise<void>;
}

const AT_ONCE = 3;
const MOST_KEPT = 128;

export function createAppIcons({ cacheOwner, domains, read, submit }: Core, ask: Ask<'computer'>): AppIcons {
  const flights = createSingleFlight<string>();
  const queues = Array.from({ length: AT_ONCE }, createSerialQueue);
  let turn = 0;

  /** Null for an app that has none. */
  const fetchIcon = async (id: string, isLeft: () => boolean): Promise<AppIcon | null> => {
    try {
      return appIconOf(await lastingRead(() => ask.computer.read((calls) => calls.fetchExtIcon(id)), isLeft));
    } catch (error) {
      if (fieldsOf(error)['status'] === 404) return null;
      throw error;
    }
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
          }) ?? Promise.resolve(),
      );
    },
  };
}
