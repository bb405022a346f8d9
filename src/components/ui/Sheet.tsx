import { useEffect, useLayoutEffect, useState, type ReactNode, type Ref } from 'react';
import { Animated, Easing, Platform, ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { clock } from '../../platform/clock';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { IconButton } from './IconButton';
import { useReducedMotion } from './motion/use-reduced-motion';
import { Pressable } from './Pressable';
import { Text } from './Text';
import { useSwipeDown } from './touch/use-swipe-down';
import { useIsLow } from './use-is-low';

export interface SheetProps {
  readonly title: string;
  /** A quiet line below the title. */
  readonly subtitle?: string | undefined;
  /** A tap beside the sheet, or pulling it down. Without it the sheet fills the screen and only its own controls end it. */
  readonly dismiss?: { readonly label: string; readonly onPress: () => void };
  /** What stands over a sheet that fills the screen, when that leaves enough room. */
  readonly above?: ReactNode;
  /** At the end of the title's line. */
  readonly aside?: ReactNode;
  /** Names a sign at the end of the title that closes the sheet too. */
  readonly close?: string;
  /** The title only says whose the lines below are. */
  readonly quiet?: boolean;
  /** It grows with its content up to here, then that scrolls. */
  readonly most?: `${number}%`;
  /** As tall as this whatever it holds, which then scrolls by itself; taller in a low window. Without it the sheet grows with its content. */
  readonly height?: `${number}%`;
  /** What scrolls, when it is not as tall as the sheet. */
  readonly scroller?: Ref<ScrollView>;
  /** Stays in sight below it. */
  readonly foot?: ReactNode;
  readonly children: ReactNode;
}

/** For letters of the usual size. */
const LEAST_ROOM = 224;
/** Of the window: beside it there is always a place to tap. */
const MOST = '90%';

/** What stands at the bottom of the screen, under the thumb, in front of what it belongs to. The modal around it is the caller's. */
export function Sheet({
  title,
  subtitle,
  dismiss,
  aside,
  close,
  quiet = false,
  most,
  above,
  height,
  scroller,
  foot,
  children,
}: SheetProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { bottom, top } = useSafeAreaInsets();
  const { fontScale } = useWindowDimensions();
  const isLow = useIsLow();
  // It has stood there before, so it stands there until it is known to lack the room.
  const [room, setRoom] = useState(Infinity);
  const { ground, sheet, sink, isSinking } = useRising();
  const { head, offset } = useSwipeDown(dismiss && sink(dismiss.onPress));
  useLayoutEffect(() => {
    // Pulled down and not closed, it rises to its own place.
    if (!isSinking) offset.setValue(0);
  }, [isSinking, offset]);
  const end = Math.max(bottom + 16, 32);
  return (
    <View style={[styles.window, dismiss === undefined && styles.opaque, { paddingTop: top }]}>
      {dismiss !== undefined && <Animated.View style={[styles.ground, ground]} />}
      <View
        style={styles.above}
        onLayout={({ nativeEvent }) => {
          setRoom(nativeEvent.layout.height);
        }}
      >
        {room >= LEAST_ROOM * fontScale && above}
      </View>
      {/* The keyboard begins here: neither at a field, which would call up the phone's keys, nor at what ends it all. */}
      <Animated.View
        role="dialog"
        aria-modal
        aria-label={title}
        tabIndex={-1}
        style={[
          styles.sheet,
          most !== undefined && { maxHeight: most },
          height !== undefined && { height: isLow ? MOST : height },
          { opacity: sheet.opacity, transform: [{ translateY: offset }, { translateY: sheet.translateY }] },
        ]}
      >
        <View {...head} style={styles.head}>
          <View style={styles.handle} />
          <View style={styles.titleLine}>
            <Text
              variant={quiet ? 'line' : close === undefined ? 'title' : 'heading'}
              tone={quiet ? 'quiet' : 'plain'}
              role="heading"
              selectable={false}
              style={[styles.title, quiet && styles.quiet]}
            >
              {title}
            </Text>
            {aside}
            {close !== undefined && dismiss !== undefined && (
              <IconButton icon="x" label={close} color={colors.text2} onPress={sink(dismiss.onPress)} style={styles.close} />
            )}
          </View>
          {subtitle !== undefined && (
            <Text variant="caption" tone="faint" style={styles.subtitle}>
              {subtitle}
            </Text>
          )}
        </View>
        {height !== undefined && children}
        {height === undefined && (
          <ScrollView
            ref={scroller}
            keyboardShouldPersistTaps="handled"
            style={styles.scroll}
            contentContainerStyle={[styles.content, { paddingBottom: foot === undefined ? end : 0 }]}
          >
            {children}
          </ScrollView>
        )}
        {foot !== undefined && <View style={[styles.foot, { paddingBottom: end }]}>{foot}</View>}
      </Animated.View>
      {dismiss !== undefined && (
        <Pressable role="button" aria-label={dismiss.label} onPress={sink(dismiss.onPress)} style={StyleSheet.absoluteFill} />
      )}
    </View>
  );
}

const RISE_MS = 260;
const SINK_MS = 220;
/** After this a sheet that was not closed is wanted again. */
const CLOSES_MS = 100;

/**
 * The modal around it does not move: the sheet rises, while what it belongs to grows dim, and sinks before it is closed. For users who
 * have asked for less motion it fades.
 */
function useRising() {
  const { height } = useWindowDimensions();
  const standsStill = useReducedMotion();
  // As it has begun.
  const [isStill] = useState(standsStill);
  const [share] = useState(() => new Animated.Value(0));
  const [sinksTo, setSinksTo] = useState<{ readonly close: () => void } | null>(null);
  useLayoutEffect(() => {
    const easing = sinksTo === null ? Easing.out(Easing.cubic) : Easing.in(Easing.cubic);
    const duration = sinksTo === null ? RISE_MS : SINK_MS;
    const motion = Animated.timing(share, {
      toValue: sinksTo === null ? 1 : 0,
      duration,
      easing,
      useNativeDriver: Platform.OS !== 'web',
    });
    motion.start();
    return () => {
      motion.stop();
    };
  }, [share, sinksTo]);
  useEffect(() => {
    if (sinksTo === null) return undefined;
    const stops = [
      clock.schedule(sinksTo.close, SINK_MS),
      clock.schedule(() => {
        setSinksTo(null);
      }, SINK_MS + CLOSES_MS),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, [sinksTo]);
  return {
    isSinking: sinksTo !== null,
    ground: { opacity: share },
    sheet: isStill
      ? { opacity: share, translateY: 0 }
      : { opacity: 1, translateY: share.interpolate({ inputRange: [0, 1], outputRange: [height, 0] }) },
    sink: (close: () => void) => () => {
      setSinksTo((known) => known ?? { close });
    },
  };
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  window: { flex: 1, justifyContent: 'flex-end' },
  opaque: { backgroundColor: colors.bgBase },
  ground: { ...StyleSheet.absoluteFill, backgroundColor: colors.overlay },
  above: { flex: 1, overflow: 'hidden', pointerEvents: 'none' },
  sheet: {
    zIndex: 1,
    outlineWidth: 0,
    maxHeight: MOST,
    width: '100%',
    maxWidth: 560,
    alignSelf: 'center',
    borderTopLeftRadius: radius.sheet,
    borderTopRightRadius: radius.sheet,
    borderWidth: 1,
    borderBottomWidth: 0,
    borderColor: colors.hairline,
    backgroundColor: colors.bgElevated,
  },
  head: { gap: spacing.lg, paddingTop: spacing.sm, paddingHorizontal: spacing.xl, paddingBottom: spacing.lg },
  titleLine: { flexDirection: 'row', alignItems: 'center' },
  title: { flex: 1 },
  quiet: { textAlign: 'center' },
  // Its sign ends where the content does.
  close: { marginVertical: -7, marginRight: -11 },
  subtitle: { marginTop: 2 - spacing.lg },
  handle: { width: 36, height: 4, borderRadius: 2, backgroundColor: colors.hairlineStrong, alignSelf: 'center' },
  scroll: { flexGrow: 0, flexShrink: 1 },
  content: { paddingHorizontal: spacing.xl, gap: spacing.md },
  foot: { gap: spacing.md, paddingTop: spacing.md, paddingHorizontal: spacing.xl },
}));
