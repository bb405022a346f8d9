import { useEffect, useState } from 'react';
import { Animated, View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { useReducedMotion } from '../ui/motion/use-reduced-motion';

const GLIDE_MS = 300;

/** How much of something is done, from 0 to 1. New numbers come every few seconds: it glides there. */
export function GlidingTrack({ share }: { readonly share: number }) {
  const styles = useStyles();
  const isStill = useReducedMotion();
  const [now] = useState(() => new Animated.Value(share));
  useEffect(() => {
    const motion = Animated.timing(now, { toValue: share, duration: isStill ? 0 : GLIDE_MS, useNativeDriver: false });
    motion.start();
    return () => {
      motion.stop();
    };
  }, [now, share, isStill]);
  const width = now.interpolate({ inputRange: [0, 1], outputRange: ['0%', '100%'] });
  return (
    <View style={styles.track}>
      <Animated.View style={[styles.done, { width }]} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  track: { height: 4, marginVertical: 4, borderRadius: 2, backgroundColor: colors.hairlineStrong, overflow: 'hidden' },
  done: { height: 4, borderRadius: 2, backgroundColor: colors.accent },
}));
