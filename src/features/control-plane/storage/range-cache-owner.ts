// Tells the phone's cache of partly downloaded files whose files it may keep. Calls go out one after another.
import { createSerialQueue } from '../../../../lib/serial-queue';
import type { LoadNativeAssets } from '../../../platform/native-assets/port';

/** A clearing that failed is sent again ahead of the next owner, so that no file stays for a stranger. */
export function createRangeCacheOwner(loadModule: LoadNativeAssets) {
  const queue = createSerialQueue();
  let requested: string | null | undefined;
  let latest: Promise<void> = Promise.resolve();
  let mustClear = false;

  const send = async (owner: string | null) => {
    mustClear ||= owner === null;
    const module = await loadModule();
    if (module?.setRangeCacheOwner === undefined) return;
    if (mustClear) await module.setRangeCacheOwner(null);
    mustClear = false;
    if (owner !== null) await module.setRangeCacheOwner(owner);
  };

  return function selectRangeCacheOwner(owner: string | null): Promise<void> {
    if (owner === requested) return latest;
    requested = owner;
    const job = queue.run(() => send(owner));
    latest = job;
    job.catch(() => {
      if (latest === job) requested = undefined;
    });
    return job;
  };
}
