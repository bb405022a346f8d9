// How tool work is summed up is a setting of the computer. The phone follows it while somebody looks at tool work, and knows the last
// one at the next start.
import { isRecord } from '../../../../lib/json';
import { createSingleFlight } from '../../../../lib/single-flight';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { groupStyle } from './model/tool-group-style';

interface ToolGroupStyleService {
  /** Asks the computer, unless it has told recently. */
  refreshGroupStyle(): Promise<void>;
  /** The computer says that one of its settings has changed. */
  changed(key: string): Promise<void>;
}

/** The computer tells of every change on its line; one may be lost all the same. */
const FRESH_MS = 600_000;

export function createToolGroupStyle(core: Core, ask: Ask<'computer'>): ToolGroupStyleService {
  const { read, submit, subscribe, domains, deps, cacheOwner, clock } = core;
  const { storage } = deps;
  const reads = createSingleFlight<string>();
  let owner: string | null = null;
  let isTold = false;
  /** Until then the computer need not be asked again. */
  let freshUntil = -Infinity;
  /** Of two questions under way the later one counts. */
  let asked = 0;

  const scope = () => {
    const { runtimeConfig, accountUser, selectedDeviceId } = read();
    return [runtimeConfig.environment, accountUser?.id, selectedDeviceId].join('.');
  };
  const restore = async () => {
    const mine = owner;
    const style = groupStyle(await storage.loadToolGroupStyle(scope()).catch(() => null));
    await submit([domains.ui.set({ toolGroupStyle: style }, () => mine === owner && !isTold)]);
  };
  const askComputer = async (mine: string) => {
    const place = scope();
    const question = ++asked;
    const settings = await ask.computer.read((calls) => calls.getAgentSettings());
    if (mine !== owner || question !== asked) return;
    const display = isRecord(settings) ? settings['display'] : undefined;
    const style = groupStyle(isRecord(display) ? display['toolGroupStyle'] : undefined);
    isTold = true;
    freshUntil = clock.monotonic() + FRESH_MS;
    await submit([domains.ui.set({ toolGroupStyle: style }, () => mine === owner)]);
    await storage.saveToolGroupStyle(place, style);
  };

  subscribe(({ realtimeHealth }) => {
    // Nobody hears now of what changes.
    if (realtimeHealth !== 'live') freshUntil = -Infinity;
    if (cacheOwner() === owner) return;
    owner = cacheOwner();
    isTold = false;
    if (owner !== null) void restore();
  });
  return {
    async refreshGroupStyle() {
      const mine = owner;
      if (mine !== null && clock.monotonic() >= freshUntil) await reads.join(mine, () => askComputer(mine));
    },
    async changed(key) {
      if (key !== 'settings' || owner === null) return;
      const isFollowed = isTold || reads.has(owner);
      if (isFollowed) await askComputer(owner);
    },
  };
}
