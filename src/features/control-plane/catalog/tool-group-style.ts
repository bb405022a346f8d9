// How tool work is summed up is a setting of the computer. The phone follows it, and knows the last one at the next start.
import { isRecord } from '../../../../lib/json';
import { isHealthy } from '../connection/model/healthy-road';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { groupStyle, type ToolGroupStyle as Style } from './model/tool-group-style';

export interface ToolGroupStyleService {
  /** The computer says that one of its settings has changed. */
  changed(key: string): Promise<void>;
}

export function createToolGroupStyle(core: Core, ask: Ask<'computer'>): ToolGroupStyleService {
  const { read, submit, subscribe, domains, deps, cacheOwner } = core;
  const { storage } = deps;
  let owner: string | null = null;

  const scope = () => {
    const { runtimeConfig, accountUser, selectedDeviceId } = read();
    return [runtimeConfig.environment, accountUser?.id, selectedDeviceId].join('.');
  };
  const show = (style: Style, guard: () => boolean) => submit([domains.ui.setToolGroupStyle(style, guard)]);

  /** What the computer has said counts, also when the phone's own memory answers later. */
  let isTold = false;
  const restore = async () => {
    const mine = owner;
    isTold = false;
    const saved = groupStyle(await storage.loadToolGroupStyle(scope()).catch(() => null));
    await show(saved, () => mine === owner && !isTold);
  };
  const follow = async () => {
    const [mine, place] = [owner, scope()];
    const settings = await ask.computer.read((calls) => calls.getAgentSettings());
    const display = isRecord(settings) ? settings['display'] : undefined;
    const style = groupStyle(isRecord(display) ? display['toolGroupStyle'] : undefined);
    if (mine !== owner) return;
    isTold = true;
    await show(style, () => mine === owner);
    await storage.saveToolGroupStyle(place, style);
  };
  /** Without it the last known style stays. */
  const tryToFollow = () => follow().catch(() => undefined);

  subscribe((state, before) => {
    if (cacheOwner() !== owner) {
      owner = cacheOwner();
      if (owner !== null) void restore();
    }
    if (owner !== null && isHealthy(state) && !isHealthy(before)) void tryToFollow();
  });
  return {
    async changed(key) {
      if (key === 'settings') await tryToFollow();
    },
  };
}
