import { router, useNavigation, useNavigationContainerRef, usePathname } from 'expo-router';
import { useEffect, useMemo } from 'react';
import { Dimensions, Platform, type ViewProps } from 'react-native';
import type { AppViews } from '../../../features/app-shell/app-view-pool';
import { appState } from '../../../platform/app-state';
import { goBeyondLoad } from '../../../platform/back-button';
import { clock } from '../../../platform/clock';
import { useCore } from '../app-core';
import { rootBackGestureOwner, tabsEdgeBackEnabled } from './edge-back';
import { createNativeEdgeGesture, type EdgeGesture } from './edge-gesture';
import { createSafeBack } from './safe-back';
import { useSafeBack } from './use-safe-back';

const swipe = { width: () => Dimensions.get('window').width, completion: 'release', horizontalRatio: 1.5 } as const;
const isAppActive = (views: AppViews) => views.getState().activeId !== null;

/** The touches of a view, for a swipe that ends when a mini app comes in front. */
function useTouches(gesture: EdgeGesture): ViewProps {
  const { appViews } = useCore();
  useEffect(() => {
    const unsubscribe = appViews.subscribe(gesture.checkOwner);
    return () => {
      unsubscribe();
      gesture.cancel();
    };
  }, [appViews, gesture]);
  return {
    onTouchMove: ({ nativeEvent }) => {
      gesture.observe(nativeEvent);
    },
    onTouchEnd: gesture.end,
    onTouchCancel: gesture.cancel,
  };
}

function useTabsSwipe(): ViewProps {
  const { appViews } = useCore();
  const back = useSafeBack();
  const navigation = useNavigation();
  const pathname = usePathname();
  const gesture = useMemo(() => {
    const isEnabled = () =>
      tabsEdgeBackEnabled({ platform: Platform.OS, pathname, focused: navigation.isFocused(), appActive: isAppActive(appViews) });
    return createNativeEdgeGesture({ ...swipe, side: 'both', owner: () => (isEnabled() ? pathname : null), commit: back });
  }, [appViews, back, navigation, pathname]);
  return useTouches(gesture);
}

function usePushedSwipe(): ViewProps {
  const { appViews } = useCore();
  const container = useNavigationContainerRef();
  const gesture = useMemo(() => {
    const owner = () =>
      rootBackGestureOwner({
        platform: Platform.OS,
        ready: container.isReady() && appState.current() === 'active',
        appActive: isAppActive(appViews),
        route: container.getCurrentRoute(),
      });
    const commit = () => {
      const name = owner();
      createSafeBack({
        getNavigation: () => container.current,
        isCurrent: () => name !== null && name === owner(),
        now: clock.monotonic,
        goBeyondLoad,
        replaceHome: () => {
          router.replace('/');
        },
      })();
    };
    return createNativeEdgeGesture({ ...swipe, side: 'right', owner, commit });
  }, [appViews, container]);
  useEffect(() => {
    const stops = [container.addListener('state', gesture.checkOwner), appState.subscribe(gesture.cancel)];
    return () => {
      for (const stop of stops) stop();
    };
  }, [container, gesture]);
  return useTouches(gesture);
}

/** Other systems have their own way back, so their pages need not listen for swipes. */
const hasSwipes = Platform.OS === 'ios';
const useNothing = (): ViewProps => ({});

/** From either side of a tab beside the first. */
export const useTabsEdgeBack = hasSwipes ? useTabsSwipe : useNothing;
/** From the right side of a pushed page. */
export const useRootRightBack = hasSwipes ? usePushedSwipe : useNothing;
