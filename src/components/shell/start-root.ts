// What begins as soon as the root is loaded, before anything is drawn.
import { appViewOwner, useAppViewPool } from '../../features/app-shell/app-view-pool';
import { startupTiming } from '../../features/control-plane/runtime/startup-timing';
import { useOrvoStore } from '../../features/control-plane/runtime/store';
import { clock } from '../../platform/clock';

export function startRoot(): void {
  startupTiming.rootModuleAt = clock.wall();
  const bindOwner = () => {
    useAppViewPool.getState().bindOwner(appViewOwner(useOrvoStore.getState()));
  };
  bindOwner();
  useOrvoStore.subscribe(bindOwner);
  void useOrvoStore.getState().hydrate();
}
