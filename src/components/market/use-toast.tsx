import { useEffect, useState, type ReactNode } from 'react';
import { Animated, Platform, View } from 'react-native';
import { clock } from '../../platform/clock';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';

const SHOWN_MS = 1400;
const IN_MS = 120;
const OUT_MS = 180;

/** Short words at the page's end on what was just done. Each has its time: the next one waits. */
export function useToast(): { readonly tell: (text: string) => void; readonly toast: ReactNode } {
  const [texts, setTexts] = useState<readonly { readonly text: string }[]>([]);
  const [shown] = texts;
  const [opacity] = useState(() => new Animated.Value(0));
  useEffect(() => {
    if (shown === undefined) return undefined;
    const fade = (toValue: number, duration: number) => {
      Animated.timing(opacity, { toValue, duration, useNativeDriver: Platform.OS !== 'web' }).start();
    };
    fade(1, IN_MS);
    const stops = [
      clock.schedule(() => {
        fade(0, OUT_MS);
      }, SHOWN_MS),
      clock.schedule(() => {
        setTexts((now) => now.slice(1));
      }, SHOWN_MS + OUT_MS),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [opacity, shown]);
  return {
    tell(text) {
      setTexts((now) => [...now, { text }]);
    },
    toast: <Toast text={shown?.text} opacity={opacity} />,
  };
}

/** Its place is always there: of one that comes with its words a screen reader says nothing. */
function Toast({ text, opacity }: { readonly text: string | undefined; readonly opacity: Animated.Value }) {
  const styles = useStyles();
  return (
    <View role="status" aria-live="polite" style={styles.place}>
      {text !== undefined && (
        <Animated.View style={[styles.toast, { opacity }]}>
          <Text variant="label" style={styles.text}>
            {text}
          </Text>
        </Animated.View>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  place: { position: 'absolute', left: spacing.lg, right: spacing.lg, bottom: 32, alignItems: 'center', pointerEvents: 'none' },
  toast: {
    paddingVertical: 10,
    paddingHorizontal: spacing.lg,
    borderRadius: radius.xl + 4,
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
    backgroundColor: colors.bgElevated,
  },
  text: { textAlign: 'center' },
}));
