import { useLayoutEffect, useState } from 'react';
import { Animated, PanResponder, Platform, type ViewProps } from 'react-native';

/** Points after which, and points a millisecond at which, letting go means that it shall leave. */
const FAR = 80;
const FAST = 0.5;
const useNativeDriver = Platform.OS !== 'web';

type Leave = (() => void) | undefined;

/** What is pulled down by its head follows the finger, and leaves or springs back when let go. Without `leave` it stays put. */
export function useSwipeDown(leave: Leave): { readonly head: ViewProps; readonly offset: Animated.Value } {
  const [{ head, offset, leadTo }] = useState(createSwipe);
  useLayoutEffect(() => {
    leadTo(leave);
  }, [leadTo, leave]);
  return { head, offset };
}

/** One for as long as the part stands: a new one would not know how far the finger has come. */
function createSwipe() {
  const offset = new Animated.Value(0);
  let leave: Leave;
  const springBack = () => {
    Animated.spring(offset, { toValue: 0, bounciness: 0, useNativeDriver }).start();
  };
  const { panHandlers: head } = PanResponder.create({
    onMoveShouldSetPanResponder: (_event, { dx, dy }) => leave !== undefined && dy > 4 && dy > Math.abs(dx),
    onPanResponderMove: (_event, { dy }) => {
      offset.setValue(Math.max(0, dy));
    },
    onPanResponderRelease: (_event, { dy, vy }) => {
      if (dy > FAR || vy > FAST) leave?.();
      else springBack();
    },
    onPanResponderTerminate: springBack,
  });
  return {
    head,
    offset,
    leadTo(next: Leave) {
      leave = next;
    },
  };
}
