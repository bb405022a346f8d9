import { router, useIsFocused, useNavigation, useNavigationContainerRef, usePathname, useRoute } from 'expo-router';
import { useEffect, useMemo, useState } from 'react';
import type { AppViews } from '../../../features/app-shell/app-view-pool';
import { goBeyondLoad } from '../../../platform/back-button';
import { clock } from '../../../platform/clock';
import { useAppViewPool, useCore } from '../app-core';
import { createSafeBack, liveBackOwner, type BackNavigation } from './safe-back';

/**
 * The calling page's way back. It acts only for what the user saw when the page was last drawn: as soon as anything in front
 * has changed, the action of that drawing does nothing and the next drawing brings a new one.
 */
export function useSafeBack(): () => void {
  // The object below has to be new whenever one of the listed values changes, though it is not made of them.
  'use no memo';
  const { appViews } = useCore();
  const container = useNavigationContainerRef();
  const navigation = useNavigation();
  const { key, params } = useRoute();
  const path = usePathname();
  const focused = useIsFocused();
  const activation = useAppViewPool((pool) => pool.activation);
  const [changes, setChanges] = useState(0);

  const moment = useMemo(
    () => createBackMoment({ appViews, container, screen: navigation, key, activation }),
    // oxlint-disable-next-line react/exhaustive-deps
    [appViews, container, navigation, key, params, path, focused, activation, changes],
  );
  useEffect(() => {
    const end = () => {
      moment.end();
      setChanges((count) => count + 1);
    };
    moment.begin();
    const stops = [
      navigation.addListener('blur', end),
      container.addListener('state', () => {
        if (moment.hasPassed()) end();
      }),
    ];
    return () => {
      for (const stop of stops) stop();
      moment.end();
    };
  }, [container, navigation, moment]);
  return moment.back;
}

interface BackScreen {
  isFocused(): boolean;
  getState(): { readonly index: number; readonly routes: readonly { readonly key: string }[] } | undefined;
}

interface BackMomentOptions {
  readonly appViews: AppViews;
  readonly container: { readonly current: BackNavigation | null };
  readonly screen: BackScreen;
  readonly key: string;
  readonly activation: number;
}

/** What stood in front when a page was drawn. */
function createBackMoment({ appViews, container, screen, key, activation }: BackMomentOptions) {
  let seen: { readonly owner: string | null; readonly base: unknown; readonly screen: unknown } | null = null;
  const look = () => ({
    owner: container.current === null ? null : liveBackOwner(container.current),
    base: container.current?.getState(),
    screen: screen.getState(),
  });
  const hasPassed = () => {
    const now = look();
    return seen === null || now.owner === null || now.owner !== seen.owner || now.base !== seen.base || now.screen !== seen.screen;
  };
  const isCurrent = () => {
    const pool = appViews.getState();
    const state = screen.getState();
    return (
      !hasPassed() &&
      screen.isFocused() &&
      state?.routes[state.index]?.key === key &&
      pool.activeId === null &&
      pool.activation === activation
    );
  };
  return {
    hasPassed,
    begin() {
      seen = look();
    },
    end() {
      seen = null;
    },
    back: createSafeBack({
      isCurrent,
      getNavigation: () => container.current,
      now: clock.monotonic,
      goBeyondLoad,
      replaceHome: () => {
        router.replace('/');
      },
    }),
  };
}
