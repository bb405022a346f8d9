// The first screen is drawn once, in one go, with what is saved and in the user's theme. Until then the logo is seen that the phone or
// the page shows by itself, but never for long.
import { useLayoutEffect, useState, type ComponentType } from 'react';
import { wait } from '../../../lib/clock';
import type { AppCore } from '../../features/control-plane/runtime/app-core';
import { clock } from '../../platform/clock';
import { themeChoice } from './saved-theme';

const LONGEST_WAIT_MS = 1000;

/** What the first screen shows: asked for early, it is read while the rest is being loaded. */
export const savedFor = (core: AppCore | null): Promise<unknown> => Promise.all([core?.hydrated, themeChoice.restored]);

export async function notForLong(saved: Promise<unknown>): Promise<void> {
  await Promise.race([saved, wait(clock, LONGEST_WAIT_MS)]);
}

/** For the phone, which asks for the app's component at once. */
export function drawnWhen(ready: Promise<void>, App: ComponentType): ComponentType {
  return function FirstScreen() {
    const [isReady, setReady] = useState(false);
    useLayoutEffect(() => {
      void ready.then(() => {
        setReady(true);
      });
    }, []);
    return isReady && <App />;
  };
}
