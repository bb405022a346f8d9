// After recovery has given up, the phone asks its cloud now and then whether the computer is there again: one that has only
// restarted, or was asleep, needs no touch of its user's.
import type { Core } from '../runtime/core';
import type { Ask } from '../runtime/services';
import { isHealthy } from './model/healthy-road';

const FIRST_MS = 2000;
const LONGEST_MS = 300_000;

export function watchForComputer({ read, subscribe, calls, canRecover }: Core, ask: Ask<'link', 'recovery'>): void {
  const { link } = ask;
  /** How many looks have been in vain since all was well. */
  let looks = 0;
  let cancel = () => undefined as unknown;

  const isWaiting = () => read().connectionFence === 'manual_recovery';
  const isThere = async () => {
    const { runtimeConfig, accountAccessToken } = read();
    if (accountAccessToken === null || !canRecover()) return false;
    const computers = await calls.computer.listDevices(runtimeConfig, accountAccessToken).catch(() => []);
    return computers.some(({ id, status }) => id === runtimeConfig.deviceId && status !== 'offline');
  };
  const look = async () => {
    const signal = link.signal();
    const isBack = await isThere();
    if (signal.aborted || !isWaiting()) return;
    if (isBack) ask.later.recovery.connect();
    else lookLater();
  };
  const lookLater = () => {
    cancel();
    cancel = link.scheduleOwned(() => void look(), Math.min(LONGEST_MS, FIRST_MS * 2 ** looks++));
  };

  subscribe((state, before) => {
    if (isHealthy(state) || state.networkRevision !== before.networkRevision) looks = 0;
    if (state.connectionFence === before.connectionFence) return;
    if (isWaiting()) lookLater();
    else cancel();
  });
}
