import { useEffect, useState, type ReactNode } from 'react';
import { Animated, Easing } from 'react-native';
import type { MotionFrame, MotionPlan, MotionProps } from './motion-plan';
import { useReducedMotion } from './use-reduced-motion';

/** A view that moves without the script's help. Users who have asked for less motion see its first frame, or how it ends. */
export function createMotion({ ms, once = false, steady = false, frames }: MotionPlan): (props: MotionProps) => ReactNode {
  const inputRange = frames.map((_, index) => index);
  const names = Object.keys(frames[0] ?? {}) as (keyof MotionFrame)[];
  const duration = ms / (frames.length - 1);
  const easing = steady ? Easing.linear : Easing.inOut(Easing.ease);
  return function Motion({ style, children }) {
    const reduced = useReducedMotion();
    const [frame] = useState(() => new Animated.Value(0));
    const moving = useState(() => {
      const valueOf = (name: keyof MotionFrame) =>
        frame.interpolate({ inputRange, outputRange: frames.map((each) => each[name] ?? 0) as number[] });
      const transform = names.filter((name) => name !== 'opacity').map((name) => ({ [name]: valueOf(name) }));
      return { transform, ...(names.includes('opacity') ? { opacity: valueOf('opacity') } : {}) };
    })[0];
    useEffect(() => {
      if (reduced) {
        frame.setValue(once ? frames.length - 1 : 0);
        return undefined;
      }
      const steps = inputRange.slice(1).map((toValue) => Animated.timing(frame, { toValue, duration, easing, useNativeDriver: true }));
      const loop = Animated.loop(Animated.sequence(steps), { iterations: once ? 1 : -1 });
      loop.start();
      return () => {
        loop.stop();
        frame.setValue(0);
      };
    }, [frame, reduced]);
    return <Animated.View style={[style, moving as object]}>{children}</Animated.View>;
  };
}
