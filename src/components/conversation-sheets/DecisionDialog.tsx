import { useEffect, useLayoutEffect, useRef, useState, type ReactNode } from 'react';
import { Animated, Platform, ScrollView, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { StatusModal } from '../status/StatusModal';
import { useReducedMotion } from '../ui/motion/use-reduced-motion';
import { Text } from '../ui/Text';
import { showFocusedField } from './show-focused-field';

interface DecisionDialogProps {
  /** What is decided. The next one takes the place of the one before it. */
  readonly requestId: string;
  readonly active: boolean;
  /** The buttons stay under the thumb from one request to the next. */
  readonly steady?: boolean;
  /** The part of the window that it may fill. */
  readonly share: number;
  readonly eyebrow: string;
  readonly title: string;
  /** What has to be read, at most this high. */
  readonly children: (room: number) => ReactNode;
  /** Notes and buttons, always in sight. */
  readonly foot: ReactNode;
}

const EDGE = 8;
/** What has to be read never gets less; rather the whole card scrolls. */
const LEAST_ROOM = 120;
/** On a low screen the dialog fills more than its part of it before it takes this away. */
const ENOUGH_ROOM = 180;

/** The session waits for its user: no way out but a decision. */
export function DecisionDialog({ requestId, active, steady = false, share, eyebrow, title, children, foot }: DecisionDialogProps) {
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const window = useWindowDimensions();
  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock(EDGE);
  const card = useRef<View>(null);
  const [heights, setHeights] = useState({ window: window.height, card: 0, head: 0, foot: 0 });
  const [kept, setKept] = useState({ requestId, active, height: 0 });
  if (kept.requestId !== requestId || kept.active !== active)
    setKept({ requestId, active, height: steady && kept.active && active ? heights.card : 0 });
  const opacity = useCrossing(active ? requestId : null);

  useEffect(() => {
    // Not one of the buttons: who is just typing would press it.
    if (active) card.current?.focus();
  }, [active, requestId]);

  const measure =
    (part: keyof typeof heights) =>
    ({ nativeEvent: { layout } }: { readonly nativeEvent: { readonly layout: { readonly height: number } } }) => {
      setHeights((known) => (known[part] === layout.height ? known : { ...known, [part]: layout.height }));
    };
  const above = Math.max(top, EDGE);
  const below = keyboardOpen ? keyboardBottom : Math.max(bottom, EDGE);
  const free = heights.window - above - below;
  const fixed = heights.head + heights.foot + FIXED;
  const most = keyboardOpen ? free : Math.min(free, Math.max(heights.window * share, fixed + ENOUGH_ROOM));
  const room = Math.max(LEAST_ROOM, most - fixed);
  useEffect(() => {
    if (keyboardOpen) showFocusedField();
  }, [keyboardOpen, room]);
  return (
    <StatusModal transparent animationType="fade" visible={active}>
      <View
        ref={host}
        onLayout={(event) => {
          onLayout();
          measure('window')(event);
        }}
        style={[styles.window, { paddingTop: above, paddingBottom: below }]}
      >
        <View ref={card} role="alertdialog" aria-modal aria-label={title} tabIndex={-1} style={[styles.card, { maxHeight: most }]}>
          <ScrollView keyboardShouldPersistTaps="handled" onLayout={measure('card')} style={styles.all}>
            <Animated.View style={[styles.content, { minHeight: Math.min(kept.height, most), opacity }]}>
              <View onLayout={measure('head')} style={styles.head}>
                <Text variant="caption" tone="accent" style={styles.eyebrow}>
                  {eyebrow}
                </Text>
                <Bounded height={TITLE_HEIGHT}>
                  <Text variant="title" role="heading" aria-live="polite">
                    {title}
                  </Text>
                </Bounded>
              </View>
              <View style={styles.middle}>{children(room)}</View>
              <View onLayout={measure('foot')} style={styles.foot}>
                {foot}
              </View>
            </Animated.View>
          </ScrollView>
        </View>
      </View>
    </StatusModal>
  );
}

/** Some lines and half of one, so that one sees that it goes on. */
const TITLE_HEIGHT = 84;

/** What may be long scrolls in its own place: it pushes neither what has to be read nor the buttons out of sight. */
export function Bounded({ height, children }: { readonly height: number; readonly children: ReactNode }) {
  const { fontScale } = useWindowDimensions();
  return (
    <ScrollView nestedScrollEnabled style={{ flexGrow: 0, maxHeight: height * fontScale }}>
      {children}
    </ScrollView>
  );
}

const CROSSING_MS = 150;

/** One can see that another request has taken the place of the one before. */
function useCrossing(requestId: string | null): Animated.Value {
  const [opacity] = useState(() => new Animated.Value(1));
  const isStill = useReducedMotion();
  const before = useRef(requestId);
  useLayoutEffect(() => {
    const isNext = before.current !== null && requestId !== null && before.current !== requestId;
    before.current = requestId;
    if (!isNext || isStill) return undefined;
    opacity.setValue(0);
    const fade = Animated.timing(opacity, { toValue: 1, duration: CROSSING_MS, useNativeDriver: Platform.OS !== 'web' });
    fade.start();
    return () => {
      fade.stop();
      opacity.setValue(1);
    };
  }, [opacity, requestId, isStill]);
  return opacity;
}

const GAP = 14;
const PADDING = { top: 20, bottom: 12 };
const BORDER = 1;
const FIXED = PADDING.top + PADDING.bottom + 2 * GAP + 2 * BORDER;

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  window: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingHorizontal: spacing.md, backgroundColor: colors.overlay },
  card: {
    width: '100%',
    maxWidth: 460,
    borderRadius: radius.sheet,
    borderWidth: BORDER,
    borderColor: colors.hairline,
    backgroundColor: colors.bgElevated,
    overflow: 'hidden',
  },
  all: { flexGrow: 0, flexShrink: 1 },
  content: { gap: GAP, paddingTop: PADDING.top, paddingBottom: PADDING.bottom },
  head: { gap: spacing.xs, paddingHorizontal: spacing.xl },
  eyebrow: { fontWeight: '600' },
  middle: { flexGrow: 1 },
  foot: { gap: spacing.md, paddingHorizontal: spacing.xl },
}));
