import { useEffect, useState, type ReactNode } from 'react';
import { Animated, Easing, StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native';
import { useReducedMotion } from './motion/use-reduced-motion';

interface FoldProps {
  readonly open: boolean;
  readonly ms?: number;
  /** Of what it holds, which is as wide as the place where it stands. */
  readonly style?: StyleProp<ViewStyle>;
  /** Exists while any of it can be seen. */
  readonly children: ReactNode;
}

/** What stands under a headline: its height grows and shrinks between nothing and all of it. */
export function Fold({ open, ms = 220, style, children }: FoldProps) {
  const reduced = useReducedMotion();
  const [share] = useState(() => new Animated.Value(open ? 1 : 0));
  const [full, setFull] = useState(0);
  const isMeasured = full > 0;
  // Open and at rest it has no height of its own, so that what it holds can grow.
  const [rests, setRests] = useState(true);
  const [wasOpen, setWasOpen] = useState(open);
  if (open !== wasOpen) {
    setWasOpen(open);
    setRests(reduced);
  }
  useEffect(() => {
    if (rests || !isMeasured) return undefined;
    const move = Animated.timing(share, {
      toValue: open ? 1 : 0,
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
  }, [open, rests, isMeasured, ms, share]);

  if (!open && rests) return null;
  // What closes before it has been measured stays as it is until then.
  const isMoving = !rests && (open || isMeasured);
  const height = share.interpolate({ inputRange: [0, 1], outputRange: [0, full] });
  return (
    <Animated.View style={[styles.place, isMoving && [styles.moving, { height }]]}>
      <View
        style={[style, isMoving && styles.whole]}
        onLayout={({ nativeEvent }) => {
          setFull(nativeEvent.layout.height);
        }}
      >
        {children}
      </View>
    </Animated.View>
  );
}

const styles = StyleSheet.create({
  place: { alignSelf: 'stretch' },
  moving: { overflow: 'hidden' },
  whole: { position: 'absolute', top: 0, left: 0, right: 0 },
});
