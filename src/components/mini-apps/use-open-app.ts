import { router, type Href } from 'expo-router';
import { clock } from '../../platform/clock';
import { useOrvoStore, useCore } from '../shell/app-core';

/** The router takes as long as it takes to show the app's page, so it begins when that stands there. */
const ADDRESS_AFTER_MS = 1000;

/** Brings an app to the front. Its page loads already while what is around it is drawn. */
export function useShowApp(): (id: string, name: string) => Promise<void> {
  const { appViews } = useCore();
  const readyApp = useOrvoStore((state) => state.readyApp);
  return async (id, name) => {
    await readyApp(id).catch(() => undefined);
    appViews.getState().open(id, name);
  };
}

/** The same, and a moment later the app's address comes beneath it, if it is still in front. */
export function useOpenApp(): (id: string, name: string) => Promise<void> {
  const { appViews } = useCore();
  const show = useShowApp();
  return async (id, name) => {
    await show(id, name);
    const { activation } = appViews.getState();
    clock.schedule(() => {
      const { activeId, activation: latest } = appViews.getState();
      if (activeId === id && latest === activation) router.push({ pathname: '/app-view/[pluginId]', params: { pluginId: id } } as Href);
    }, ADDRESS_AFTER_MS);
  };
}
