import { useEffect, useState, type ReactNode } from 'react';
import { Animated, Easing, StyleSheet, View } from 'react-native';
import { useReducedMotion } from './use-reduced-motion';

interface FoldProps {
  readonly open: boolean;
  readonly ms?: number;
  /** Exists while any of it can be seen. */
  readonly children: ReactNode;
}

/** What stands under a headline: its height grows and shrinks between nothing and all of it. */
export function Fold({ open, ms = 220, children }: FoldProps) {
  const reduced = useReducedMotion();
  const [height] = useState(() => new Animated.Value(0));
  const [full, setFull] = useState(0);
  // Open and at rest it has no height of its own, so that what it holds can grow.
  const [rests, setRests] = useState(true);
  const [wasOpen, setWasOpen] = useState(open);
  if (open !== wasOpen) {
    setWasOpen(open);
    setRests(reduced);
  }
  useEffect(() => {
    if (rests || (open && full === 0)) return undefined;
    const move = Animated.timing(height, {
      toValue: open ? full : 0,
      duration: ms,
      easing: Easing.inOut(Easing.ease),
      useNativeDriver: false,
    });
    move.start(({ finished }) => {
      if (finished) setRests(true);
    });
    return () => {
      move.stop();
    };
  }, [open, rests, full, ms, height]);

  if (!open && rests) return null;
  return (
    <Animated.View style={rests ? null : [styles.moving, { height }]}>
      <View
        style={rests ? null : styles.whole}
        onLayout={({ nativeEvent }) => {
          if (rests) height.setValue(nativeEvent.layout.height);
          else setFull(nativeEvent.layout.height);
        }}
      >
        {children}
      </View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  moving: { overflow: 'hidden' },
  whole: { position: 'absolute', top: 0, left: 0, right: 0 },
});
