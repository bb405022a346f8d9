import { useLayoutEffect, useRef, useState } from 'react';
import { Animated, ScrollView, useWindowDimensions, View } from 'react-native';
import { isInReach } from '../../features/control-plane/connection/model/how-connected';
import { makeStyles } from '../../theme/make-styles';
import { useOrvoStore } from '../shell/app-core';
import { usePageName } from '../shell/place/use-page-name';
import { useReducedMotion } from '../ui/motion/use-reduced-motion';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { TopBar } from '../ui/TopBar';
import { dotColors, hubTexts as texts } from './texts';
import { mobileFriendText } from './words';

interface HubHeadProps<Name extends string> {
  readonly tabs: readonly { readonly name: Name; readonly label: string }[];
  readonly chosen: Name;
  readonly onChoose: (name: Name) => void;
  readonly onBack: () => void;
}

/** Where one is, whether the computer takes part, and the six rooms. */
export function HubHead<Name extends string>({ tabs, chosen, onChoose, onBack }: HubHeadProps<Name>) {
  const styles = useStyles();
  const { scroll, bar, setPlace } = useBar(chosen);
  usePageName(mobileFriendText('title'));
  return (
    <View style={styles.head}>
      <View style={styles.bar}>
        <TopBar title={mobileFriendText('title')} back={{ label: texts.back, onPress: onBack }} end={<BridgePill />} />
      </View>
      <ScrollView
        ref={scroll}
        role="tablist"
        horizontal
        showsHorizontalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        style={styles.scroll}
        contentContainerStyle={styles.tabs}
      >
        {tabs.map(({ name, label }) => (
          <Pressable
            key={name}
            role="tab"
            aria-label={label}
            aria-selected={name === chosen}
            onLayout={({ nativeEvent: { layout } }) => {
              setPlace(name, layout);
            }}
            onPress={() => {
              onChoose(name);
            }}
            style={styles.tab}
          >
            <Text variant="label" tone={name === chosen ? 'plain' : 'quiet'} inBar numberOfLines={1}>
              {label}
            </Text>
          </Pressable>
        ))}
        <Animated.View style={[styles.mark, bar]} />
      </ScrollView>
    </View>
  );
}

interface Place {
  readonly x: number;
  readonly width: number;
}

const SLIDE_MS = 180;
/** How far a tab can be pressed on either side of its word. */
const BESIDE = 8;

/** The bar below the chosen tab, which slides there; with large letters the row follows it. */
function useBar(chosen: string) {
  const scroll = useRef<ScrollView>(null);
  const isStill = useReducedMotion();
  const [places, setPlaces] = useState<Readonly<Record<string, Place>>>({});
  const [left] = useState(() => new Animated.Value(0));
  const [width] = useState(() => new Animated.Value(0));
  const place = places[chosen];
  const stands = useRef(false);
  useLayoutEffect(() => {
    if (place === undefined) return undefined;
    const duration = stands.current && !isStill ? SLIDE_MS : 0;
    stands.current = true;
    const move = (value: Animated.Value, toValue: number) => Animated.timing(value, { toValue, duration, useNativeDriver: false });
    const slide = Animated.parallel([move(left, place.x), move(width, place.width)]);
    slide.start();
    scroll.current?.scrollTo({ x: place.x - place.width, animated: duration > 0 });
    return () => {
      slide.stop();
    };
  }, [place, left, width, isStill]);
  return {
    scroll,
    bar: { left, width },
    setPlace(name: string, { x, width: wide }: Place) {
      // In the browser a page that lies behind another one has no size.
      if (wide === 0) return;
      const word = { x: x + BESIDE, width: wide - 2 * BESIDE };
      setPlaces((known) => (known[name]?.x === word.x && known[name].width === word.width ? known : { ...known, [name]: word }));
    },
  };
}

function BridgePill() {
  const styles = useStyles();
  const isBridged = useOrvoStore(isInReach);
  const text = isBridged ? texts.bridged : texts.account;
  const isNarrow = useWindowDimensions().width < 240;
  return (
    <View accessible aria-label={text} style={styles.pill}>
      <View style={[styles.dot, isBridged && styles.on]} />
      {!isNarrow && (
        <Text variant="caption" tone="quiet" inBar style={styles.state}>
          {text}
        </Text>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, size }) => ({
  head: { borderBottomWidth: 1, borderBottomColor: colors.hairline },
  bar: { paddingHorizontal: spacing.lg },
  scroll: { flexGrow: 0, marginBottom: -1 },
  tabs: { flexGrow: 1, justifyContent: 'space-between', paddingHorizontal: spacing.lg - BESIDE },
  tab: { minWidth: size.touchMin, minHeight: size.touchMin, alignItems: 'center', justifyContent: 'center', paddingHorizontal: BESIDE },
  mark: { position: 'absolute', bottom: 0, height: 2, borderRadius: 1, backgroundColor: colors.accent },
  pill: {
    minHeight: 24,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 10,
    borderRadius: 12,
    backgroundColor: colors.inputFill,
  },
  // Both words have room.
  state: { minWidth: 36, textAlign: 'center' },
  dot: { width: size.statusDot, height: size.statusDot, borderRadius: size.statusDot, backgroundColor: dotColors.away },
  on: { backgroundColor: dotColors.on },
}));
