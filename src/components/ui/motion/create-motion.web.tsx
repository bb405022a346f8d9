import { useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import type { MotionFrame, MotionPlan, MotionProps } from './motion-plan';
import { useReducedMotion } from './use-reduced-motion';

/** A view that moves without the script's help. Users who have asked for less motion see its first frame, or how it ends. */
export function createMotion({ ms, once = false, steady = false, frames }: MotionPlan): (props: MotionProps) => ReactNode {
  const easing = steady ? 'linear' : 'ease-in-out';
  const styles = StyleSheet.create({
    still: lookOf(frames.at(once ? -1 : 0) ?? {}),
    moving: {
      animationDuration: `${ms}ms`,
      animationIterationCount: 'infinite',
      animationTimingFunction: easing,
      animationKeyframes: Object.fromEntries(frames.map((frame, index) => [`${(100 * index) / (frames.length - 1)}%`, lookOf(frame)])),
    } as object,
  });
  if (!once)
    return function Motion({ style, children }) {
      return <View style={[style, useReducedMotion() ? styles.still : styles.moving]}>{children}</View>;
    };
  // A style would move again whenever another page has covered this one for a while.
  return function MotionOnce({ style, children }) {
    const view = useRef<View>(null);
    const [isStill] = useState(useReducedMotion());
    useLayoutEffect(() => {
      if (isStill) return;
      const element = view.current as unknown as HTMLElement;
      element.animate(
        frames.map((frame) => ({ ...lookOf(frame), easing })),
        ms,
      );
    }, [isStill]);
    return (
      <View ref={view} style={[style, styles.still]}>
        {children}
      </View>
    );
  };
}

function lookOf({ opacity, translateX, translateY, rotate, scale }: MotionFrame) {
  const moves = [
    translateX !== undefined && `translateX(${translateX}px)`,
    translateY !== undefined && `translateY(${translateY}px)`,
    rotate !== undefined && `rotate(${rotate})`,
    scale !== undefined && `scale(${scale})`,
  ].filter(Boolean);
  return { ...(opacity === undefined ? {} : { opacity }), ...(moves.length > 0 ? { transform: moves.join(' ') } : {}) };
}
