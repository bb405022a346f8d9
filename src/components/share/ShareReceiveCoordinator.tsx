import { router, usePathname } from 'expo-router';
import { useEffect, useEffectEvent, useRef } from 'react';
import { prepareNativeNavigation } from '../../features/app-shell/native-destination';
import { appState } from '../../platform/app-state';
import { useCore } from '../shell/app-core';

const PAGE = '/share';

/** Opens the page of shared files when something new waits there: a file that came in, or one that an earlier run left. */
export function ShareReceiveCoordinator() {
  const { appViews, sharedFiles } = useCore();
  const path = usePathname();
  const seen = useRef(new Set<string>());
  const open = useEffectEvent(() => {
    if (path === PAGE) return;
    prepareNativeNavigation(appViews, PAGE);
    router.push(PAGE);
  });
  useEffect(() => {
    const look = async () => {
      const fresh = (await sharedFiles.listSharedFiles()).filter(({ id }) => !seen.current.has(id));
      for (const { id } of fresh) seen.current.add(id);
      // The address that came with them may have opened the page meanwhile.
      if (fresh.length > 0) open();
    };
    // What cannot be read now is looked for the next time.
    const start = () => void look().catch(() => undefined);
    start();
    return appState.subscribe((name) => {
      if (name === 'active') start();
    });
  }, [sharedFiles]);
  return null;
}
