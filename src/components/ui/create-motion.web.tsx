import type { ReactNode } from 'react';
import { StyleSheet, View } from 'react-native';
import type { MotionFrame, MotionPlan, MotionProps } from './motion-plan';
import { useReducedMotion } from './use-reduced-motion';

/** A view that moves without the script's help. Who wants things to stand still sees its first frame, or how it ends. */
export function createMotion({ ms, once = false, steady = false, frames }: MotionPlan): (props: MotionProps) => ReactNode {
  const styles = StyleSheet.create({
    still: lookOf(frames.at(once ? -1 : 0) ?? {}),
    moving: {
      animationDuration: `${ms}ms`,
      animationIterationCount: once ? 1 : 'infinite',
      animationTimingFunction: steady ? 'linear' : 'ease-in-out',
      animationKeyframes: Object.fromEntries(frames.map((frame, index) => [`${(100 * index) / (frames.length - 1)}%`, lookOf(frame)])),
    } as object,
  });
  return function Motion({ style, children }) {
    return <View style={[style, useReducedMotion() ? styles.still : styles.moving]}>{children}</View>;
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
