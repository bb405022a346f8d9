import { useEffect, useState } from 'react';
import { Animated, Easing } from 'react-native';
import { Icon } from './Icon';
import { useReducedMotion } from './motion/use-reduced-motion';

interface ChevronProps {
  readonly open: boolean;
  readonly size: number;
  readonly color: string;
}

/** Points at a headline, or down at what it has opened. */
export function Chevron({ open, size, color }: ChevronProps) {
  const reduced = useReducedMotion();
  const [turn] = useState(() => new Animated.Value(open ? 1 : 0));
  useEffect(() => {
    const move = Animated.timing(turn, {
      toValue: open ? 1 : 0,
      duration: reduced ? 0 : 220,
      easing: Easing.inOut(Easing.ease),
      useNativeDriver: false,
    });
    move.start();
    return () => {
      move.stop();
    };
  }, [open, reduced, turn]);
  return (
    <Animated.View style={{ transform: [{ rotate: turn.interpolate({ inputRange: [0, 1], outputRange: ['0deg', '90deg'] }) }] }}>
      <Icon name="chevron-right" size={size} color={color} />
    </Animated.View>
  );
}
