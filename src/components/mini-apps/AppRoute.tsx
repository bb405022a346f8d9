import { useIsFocused } from 'expo-router';
import { useEffect, useRef } from 'react';
import { View } from 'react-native';
import { clock } from '../../platform/clock';
import { useOrvoStore, useAppViewPool, useCore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';

const AGAIN_MS = 400;

/** The address of an app: it opens the app, which lies above all pages, and is left with it. */
export function AppRoute({ id }: { readonly id: string }) {
  const { appViews, store } = useCore();
  const isFocused = useIsFocused();
  const goBack = useSafeBack();
  const generation = useAppViewPool((pool) => pool.generation);
  const activeId = useAppViewPool((pool) => pool.activeId);
  const hasComputer = useOrvoStore(({ accountUser, runtimeConfig }) => accountUser !== null && runtimeConfig.deviceId !== '');
  /** How often one of the app's own pages had come in front when this app was opened here. */
  const openedAt = useRef<number | null>(null);

  // Another account or computer has emptied the pool: it gets the app, too.
  useEffect(() => {
    if (!isFocused || id === '' || !hasComputer) return;
    if (appViews.getState().activeId !== id) appViews.getState().open(id, store.getState().apps.find((app) => app.id === id)?.name);
    openedAt.current = appViews.getState().nativeNavigationRevision;
  }, [appViews, generation, hasComputer, id, isFocused, store]);

  useEffect(() => {
    const isLeft = appViews.getState().activeId === null && openedAt.current === appViews.getState().nativeNavigationRevision;
    if (!isFocused || (!isLeft && hasComputer)) return undefined;
    goBack();
    // So soon after another step back it is taken for a double tap, and there would be nothing to see here.
    return clock.schedule(goBack, AGAIN_MS);
  }, [activeId, appViews, goBack, hasComputer, isFocused]);
  return <View />;
}
