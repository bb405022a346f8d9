import { useEffect, useMemo, useRef, useState } from 'react';
import { Animated, PanResponder, Platform, type ViewProps } from 'react-native';
import { useReducedMotion } from '../ui/motion/use-reduced-motion';

const IN_MS = 260;
const OUT_MS = 220;
const SHADE_MS = 200;
const BACK_MS = 180;
/** How far a finger moves before the panel follows it, and before letting go sends the panel away. */
const BEGUN = 10;
const FAR = 60;
const useNativeDriver = Platform.OS !== 'web';

interface Slide {
  /** Also while it still slides out. */
  readonly isShown: boolean;
  /** Whether it has come to rest. Before that a tap beside it does not close it: it may be the second half of a double tap. */
  readonly isAtRest: () => boolean;
  readonly panel: object;
  readonly shade: object;
  readonly touches: ViewProps;
}

/** Moves a panel in from the left and out again. A finger can push it away as long as there is a `leave` to tell. */
export function useSlide(open: boolean, width: number, leave: (() => void) | undefined): Slide {
  const reduced = useReducedMotion();
  const [isShown, setShown] = useState(open);
  const [offset] = useState(() => new Animated.Value(-width));
  const [opacity] = useState(() => new Animated.Value(0));
  const atRest = useRef(false);
  if (open && !isShown) setShown(true);

  useEffect(() => {
    if (!isShown) return undefined;
    const motion = Animated.parallel([
      Animated.timing(offset, { toValue: open ? 0 : -width, duration: open ? IN_MS : OUT_MS, useNativeDriver }),
      Animated.timing(opacity, { toValue: open ? 1 : 0, duration: SHADE_MS, useNativeDriver }),
    ]);
    motion.start(({ finished }) => {
      atRest.current = finished;
      if (finished && !open) setShown(false);
    });
    return () => {
      atRest.current = false;
      motion.stop();
    };
  }, [open, isShown, width, offset, opacity]);

  const touches = useMemo(() => {
    const comeBack = () => {
      Animated.timing(offset, { toValue: 0, duration: BACK_MS, useNativeDriver }).start();
    };
    return PanResponder.create({
      onMoveShouldSetPanResponderCapture: (_event, { dx, dy }) => leave !== undefined && dx < -BEGUN && -dx > Math.abs(dy),
      onPanResponderMove: (_event, { dx }) => {
        offset.setValue(Math.min(0, dx));
      },
      onPanResponderRelease: (_event, { dx }) => {
        if (-dx >= FAR) leave?.();
        else comeBack();
      },
      onPanResponderTerminate: comeBack,
    }).panHandlers;
  }, [offset, leave]);

  // For users who have asked for less motion it fades in its place.
  const isAtRest = () => atRest.current;
  return { isShown, isAtRest, panel: reduced ? { opacity } : { transform: [{ translateX: offset }] }, shade: { opacity }, touches };
}
