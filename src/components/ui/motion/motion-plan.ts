import type { ReactNode } from 'react';
import type { StyleProp, ViewStyle } from 'react-native';

export interface MotionFrame {
  readonly opacity?: number;
  /** Points to the right. */
  readonly translateX?: number;
  /** Points down. */
  readonly translateY?: number;
  /** Such as "45deg". */
  readonly rotate?: string;
  readonly scale?: number;
}

/** What goes on without end, its last frame like its first, or happens once. The same time passes between any two frames. */
export interface MotionPlan {
  readonly ms: number;
  readonly once?: boolean;
  /** At the same speed all the time, instead of setting off and arriving gently at every frame. */
  readonly steady?: boolean;
  readonly frames: readonly MotionFrame[];
}

export interface MotionProps {
  readonly style?: StyleProp<ViewStyle>;
  readonly children?: ReactNode;
}
