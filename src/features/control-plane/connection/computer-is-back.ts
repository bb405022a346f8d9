// After recovery has given up, the phone looks by itself whether its computer is there again: one that has only restarted, or was
// asleep, needs no touch of its user's. Once it answers, the phone connects as if the user had asked for it.
import { OrvoRequestError } from '../clients/model/request-errors';
import { lookPause } from '../core/look-pause';
import { persistedRuntimeConfig } from '../core/runtime-config';
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { isHealthy } from './model/how-connected';

export function watchForComputer({ calls, canRecover, clock, read, subscribe }: Core, ask: Ask<'link', 'recovery'>): void {
  const { link } = ask;
  /** When recovery gave up. What this has tried since makes it no later. */
  let since = 0;
  let isOwnTry = false;
  let cancel = () => undefined as void;

  const hasGivenUp = () => read().connectionFence === 'manual_recovery';

  const isThere = async (): Promise<boolean> => {
    const { runtimeConfig, accountAccessToken: token } = read();
    if (token === null) return false;
    const config = persistedRuntimeConfig(runtimeConfig);
    try {
      const computers = await calls.computer.listDevices(config, token);
      if (!computers.some(({ id, status }) => id === config.deviceId && status !== 'offline')) return false;
      // The cloud notices late that a computer has gone.
      await calls.computer.getPowerMode(config, calls.refresh.newestOf(token));
      return true;
    } catch (error) {
      // Without the internet it may all the same answer at home.
      return !(error instanceof OrvoRequestError) && calls.probeLanEngine(config.pcBaseUrl);
    }
  };
  const look = async () => {
    // Back in front, and in another network, the app connects anyway.
    if (!canRecover() || read().networkType === 'none') return;
    const owner = link.signal();
    const isBack = await isThere();
    if (owner.aborted || !hasGivenUp()) return;
    isOwnTry = isBack;
    if (isBack) ask.later.recovery.connect();
    else lookLater();
  };
  const lookLater = () => {
    cancel = link.scheduleOwned(() => void look(), lookPause(clock.monotonic() - since));
  };

  subscribe((state, before) => {
    if (isHealthy(state)) isOwnTry = false;
    if (state.connectionFence === before.connectionFence) return;
    cancel();
    if (!hasGivenUp()) return;
    if (!isOwnTry) since = clock.monotonic();
    lookLater();
  });
}
