import { useMemo, useState } from 'react';
import { Animated, PanResponder, Platform, type ViewProps } from 'react-native';

/** Points after which, and points a millisecond at which, letting go means that it shall leave. */
const FAR = 80;
const FAST = 0.5;
const useNativeDriver = Platform.OS !== 'web';

/** What is pulled down by its head follows the finger, and leaves or springs back when let go. Nobody to tell: it stays put. */
export function useSwipeDown(leave: (() => void) | undefined): { readonly head: ViewProps; readonly offset: Animated.Value } {
  const [offset] = useState(() => new Animated.Value(0));
  const head = useMemo(() => {
    const springBack = () => {
      Animated.spring(offset, { toValue: 0, bounciness: 0, useNativeDriver }).start();
    };
    return PanResponder.create({
      onMoveShouldSetPanResponder: (_event, { dx, dy }) => leave !== undefined && dy > 4 && dy > Math.abs(dx),
      onPanResponderMove: (_event, { dy }) => {
        offset.setValue(Math.max(0, dy));
      },
      onPanResponderRelease: (_event, { dy, vy }) => {
        if (dy > FAR || vy > FAST) leave?.();
        else springBack();
      },
      onPanResponderTerminate: springBack,
    }).panHandlers;
  }, [offset, leave]);
  return { head, offset };
}
