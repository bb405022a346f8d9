import { LinearGradient } from 'expo-linear-gradient';
import { useEffect, useRef, useState } from 'react';
import { Animated, Easing, View, type GestureResponderEvent } from 'react-native';
import { clock } from '../../platform/clock';
import { haptics } from '../../platform/haptics';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useReducedMotion } from '../ui/motion/use-reduced-motion';
import { Text } from '../ui/Text';
import { steppable } from '../ui/touch/steppable';
import { fractionOf, levelIndexFromOffset, nameOffset } from './slider-places';
import { modelTexts as texts } from './texts';

interface ThinkingSliderProps {
  readonly levels: readonly string[];
  readonly current: string;
  readonly disabled: boolean;
  readonly onChoose: (level: string) => void;
}

/** How long a chosen level stands there unconfirmed. */
const HOLD_MS = 1500;

/** How hard the model thinks: dragged across the levels, chosen when let go. */
export function ThinkingSlider({ levels, current, disabled, onChoose }: ThinkingSliderProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const [dragged, setDragged] = useState<number | null>(null);
  const [held, setHeld] = useState<string | null>(null);
  const [width, setWidth] = useState(0);
  const [nameWidth, setNameWidth] = useState(0);
  const trackLeft = useRef(0);
  if (held === current) setHeld(null);
  useEffect(
    () =>
      held === null
        ? undefined
        : clock.schedule(() => {
            setHeld(null);
          }, HOLD_MS),
    [held],
  );

  const resting = Math.max(0, levels.indexOf(held ?? current));
  const shown = dragged ?? resting;
  const level = levels[shown] ?? current;
  const fraction = fractionOf(shown, levels.length);
  const fill = useSteps(fraction);

  const indexAt = ({ nativeEvent }: GestureResponderEvent) =>
    levelIndexFromOffset(nativeEvent.pageX - trackLeft.current, width, levels.length);
  const choose = (index: number) => {
    const chosen = levels[index];
    if (index === resting || chosen === undefined) return;
    setHeld(chosen);
    onChoose(chosen);
  };
  return (
    <View style={styles.line}>
      <Text variant="label" tone="quiet">
        {texts.thinking}
      </Text>
      <View
        accessible
        role="slider"
        aria-label={texts.thinkingNow(level)}
        aria-valuetext={level}
        aria-disabled={disabled}
        {...steppable((step) => {
          if (!disabled) choose(resting + step);
        })}
        onLayout={({ nativeEvent }) => {
          setWidth(nativeEvent.layout.width);
        }}
        onStartShouldSetResponder={() => !disabled}
        onResponderTerminationRequest={() => false}
        onResponderGrant={(event) => {
          // Nothing inside the track takes touches, so that the place is the track's own.
          trackLeft.current = event.nativeEvent.pageX - event.nativeEvent.locationX;
          setDragged(indexAt(event));
        }}
        onResponderMove={(event) => {
          const index = indexAt(event);
          if (index === dragged) return;
          void haptics.step().catch(() => undefined);
          setDragged(index);
        }}
        onResponderRelease={(event) => {
          setDragged(null);
          choose(indexAt(event));
        }}
        onResponderTerminate={() => {
          setDragged(null);
        }}
        style={[styles.track, dragged !== null && styles.touched, disabled && styles.disabled]}
      >
        <Animated.View style={[styles.fill, { width: fill.interpolate({ inputRange: [0, 1], outputRange: ['0%', '100%'] }) }]}>
          <LinearGradient colors={[colors.accentSoft, colors.accent]} start={START} end={END} style={[styles.gradient, { width }]} />
        </Animated.View>
        {levels.map(
          (name, index) =>
            index > shown &&
            index < levels.length - 1 && <View key={name} style={[styles.dot, { left: `${fractionOf(index, levels.length) * 100}%` }]} />,
        )}
        <Text
          variant="label"
          selectable={false}
          inBar
          onLayout={({ nativeEvent }) => {
            setNameWidth(nativeEvent.layout.width);
          }}
          style={[styles.name, { left: nameOffset(fraction, width, nameWidth) }]}
        >
          {level}
        </Text>
      </View>
    </View>
  );
}

const START = { x: 0, y: 0 };
const END = { x: 1, y: 0 };
const STEP_MS = 80;

/** Follows a value in short steps. */
function useSteps(value: number): Animated.Value {
  const reduced = useReducedMotion();
  const [moving] = useState(() => new Animated.Value(value));
  useEffect(() => {
    const move = Animated.timing(moving, {
      toValue: value,
      duration: reduced ? 0 : STEP_MS,
      easing: Easing.out(Easing.ease),
      useNativeDriver: false,
    });
    move.start();
    return () => {
      move.stop();
    };
  }, [moving, value, reduced]);
  return moving;
}

const useStyles = makeStyles(({ colors, spacing, monoFont }) => ({
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  track: {
    flex: 1,
    height: 48,
    justifyContent: 'center',
    borderRadius: 24,
    overflow: 'hidden',
    backgroundColor: colors.inputFill,
    userSelect: 'none',
  },
  touched: { outlineColor: colors.accent, outlineStyle: 'solid', outlineWidth: 1 },
  disabled: { opacity: 0.5 },
  fill: { position: 'absolute', top: 0, bottom: 0, left: 0, overflow: 'hidden', borderRadius: 24, pointerEvents: 'none' },
  gradient: { height: 48 },
  dot: {
    position: 'absolute',
    width: 4,
    height: 4,
    marginLeft: -2,
    borderRadius: 2,
    backgroundColor: colors.text3,
    pointerEvents: 'none',
  },
  name: { position: 'absolute', fontFamily: monoFont, pointerEvents: 'none' },
}));
