import { useEffect, useRef, useState, type ReactNode } from 'react';
import { ScrollView, useWindowDimensions, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { makeStyles } from '../../theme/make-styles';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { StatusModal } from '../status/StatusModal';
import { Text } from '../ui/Text';

interface DecisionDialogProps {
  /** What is decided; null when there is nothing. The next one takes the place of the one before it. */
  readonly requestId: string | null;
  readonly active: boolean;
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

/** The session waits for its user: no way out but a decision. */
export function DecisionDialog({ requestId, active, share, eyebrow, title, children, foot }: DecisionDialogProps) {
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const { height: windowHeight } = useWindowDimensions();
  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock(EDGE);
  const card = useRef<View>(null);
  const [heights, setHeights] = useState({ card: 0, head: 0, foot: 0 });
  const [kept, setKept] = useState({ requestId, height: 0 });
  // Buttons stay under the thumb from one request to the next.
  if (kept.requestId !== requestId) setKept({ requestId, height: kept.requestId === null || requestId === null ? 0 : heights.card });

  const isShown = active && requestId !== null;
  useEffect(() => {
    // Not one of the buttons: who is just typing would press it.
    if (isShown) card.current?.focus();
  }, [isShown, requestId]);

  const measure =
    (part: keyof typeof heights) =>
    ({ nativeEvent: { layout } }: { readonly nativeEvent: { readonly layout: { readonly height: number } } }) => {
      setHeights((known) => (known[part] === layout.height ? known : { ...known, [part]: layout.height }));
    };
  const free = windowHeight - Math.max(top, EDGE) - (keyboardOpen ? keyboardBottom : Math.max(bottom, EDGE));
  const most = keyboardOpen ? free : Math.min(free, windowHeight * share);
  return (
    <StatusModal transparent animationType="fade" statusBarTranslucent navigationBarTranslucent visible={isShown}>
      <View
        ref={host}
        onLayout={onLayout}
        style={[styles.window, { paddingTop: Math.max(top, EDGE), paddingBottom: keyboardOpen ? keyboardBottom : Math.max(bottom, EDGE) }]}
      >
        <View ref={card} role="alertdialog" aria-modal aria-label={title} tabIndex={-1} style={[styles.card, { maxHeight: most }]}>
          <ScrollView keyboardShouldPersistTaps="handled" onLayout={measure('card')} style={styles.all}>
            <View style={[styles.content, { minHeight: Math.min(kept.height, most) }]}>
              <View onLayout={measure('head')} style={styles.head}>
                <Text variant="caption" tone="accent" style={styles.eyebrow}>
                  {eyebrow}
                </Text>
                <Text variant="title" role="heading" aria-live="polite">
                  {title}
                </Text>
              </View>
              <View style={styles.middle}>{children(Math.max(LEAST_ROOM, most - heights.head - heights.foot - FIXED))}</View>
              <View onLayout={measure('foot')} style={styles.foot}>
                {foot}
              </View>
            </View>
          </ScrollView>
        </View>
      </View>
    </StatusModal>
  );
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
    outlineWidth: 0,
  },
  all: { flexGrow: 0, flexShrink: 1 },
  content: { gap: GAP, paddingTop: PADDING.top, paddingBottom: PADDING.bottom },
  head: { gap: spacing.xs, paddingHorizontal: spacing.xl },
  eyebrow: { fontWeight: '600' },
  middle: { flexGrow: 1 },
  foot: { gap: spacing.md, paddingHorizontal: spacing.xl },
}));
