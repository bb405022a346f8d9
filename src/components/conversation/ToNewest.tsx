import { useEffect, useState } from 'react';
import { Animated, Platform } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { IconButton } from '../ui/IconButton';
import { useReducedMotion } from '../ui/motion/use-reduced-motion';
import { conversationTexts as texts } from './texts';

const FADE_MS = 150;

/** The way back to the newest end, for whoever reads elsewhere. */
export function ToNewest({ shown, onPress }: { readonly shown: boolean; readonly onPress: () => void }) {
  const styles = useStyles();
  const still = useReducedMotion();
  const [opacity] = useState(() => new Animated.Value(0));
  const [isThere, setThere] = useState(shown);
  if (shown && !isThere) setThere(true);
  useEffect(() => {
    const fade = Animated.timing(opacity, {
      toValue: shown ? 1 : 0,
      duration: still ? 0 : FADE_MS,
      useNativeDriver: Platform.OS !== 'web',
    });
    fade.start(({ finished }) => {
      if (finished && !shown) setThere(false);
    });
    return () => {
      fade.stop();
    };
  }, [opacity, shown, still]);
  if (!isThere) return null;
  return (
    <Animated.View style={[styles.place, { opacity }]}>
      <IconButton icon="arrow-down" label={texts.toNewest} onPress={onPress} style={styles.button} />
    </Animated.View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  place: { position: 'absolute', right: spacing.md, bottom: 96 },
  button: { borderWidth: 1, borderColor: colors.hairlineStrong, backgroundColor: colors.bgElevated },
}));
