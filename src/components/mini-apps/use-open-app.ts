import { router, type Href } from 'expo-router';
import { clock } from '../../platform/clock';
import { useCore } from '../shell/app-core';

/** By then the app's page stands: what the router does takes as long as all of that. */
const ADDRESS_AFTER_MS = 1000;

/** Opens an app at once. Its address comes beneath it, if it is still in front. */
export function useOpenApp(): (id: string, name: string) => void {
  const { appViews } = useCore();
  return (id, name) => {
    appViews.getState().open(id, name);
    const { activation } = appViews.getState();
    clock.schedule(() => {
      const { activeId, activation: latest } = appViews.getState();
      if (activeId === id && latest === activation) router.push({ pathname: '/app-view/[pluginId]', params: { pluginId: id } } as Href);
    }, ADDRESS_AFTER_MS);
  };
}
