// The mini apps of the chosen computer, as it last listed them.
import { create } from 'zustand';
import type { Clock } from '../../../lib/clock';
import type { OrvoStore } from '../control-plane/runtime/published-state';
import { appViewOwner } from './app-view-pool';

/** A list of this age is new enough. */
const FRESH_MS = 5000;

interface MobileApp {
  readonly id: string;
  readonly name: string;
  readonly installed: boolean;
}

interface MobileApps {
  readonly owner: string;
  readonly apps: readonly MobileApp[];
  /** When the list came, on the clock that never goes back. */
  readonly at: number;
}

export const useMobileApps = create<MobileApps>(() => ({ owner: '', apps: [], at: -FRESH_MS }));

/** Asks the computer again, unless it has just answered. Its failure is told by its message. */
export async function refreshMobileApps({ getState }: Pick<OrvoStore, 'getState'>, clock: Pick<Clock, 'monotonic'>): Promise<void> {
  const owner = appViewOwner(getState());
  if (useMobileApps.getState().owner !== owner) useMobileApps.setState({ owner, apps: [], at: -FRESH_MS });
  if (clock.monotonic() - useMobileApps.getState().at < FRESH_MS) return;
  const items = await getState().listApps();
  if (useMobileApps.getState().owner !== owner || appViewOwner(getState()) !== owner) return;
  useMobileApps.setState({ apps: items.map(({ id, name }) => ({ id, name, installed: true })), at: clock.monotonic() });
}
