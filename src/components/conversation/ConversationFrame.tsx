import { LinearGradient } from 'expo-linear-gradient';
import { useState, type ReactNode, type Ref } from 'react';
import { View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { useEdgeSwipe } from '../shell/back/use-edge-swipe';
import { RelayAllowanceBanner } from './RelayAllowanceBanner';

interface ConversationFrameProps {
  readonly ref?: Ref<View>;
  readonly onLayout?: () => void;
  readonly onBack: () => void;
  readonly bar: ReactNode;
  readonly tools: ReactNode;
  /** The messages; they run on below the dock, which takes so much of them. */
  readonly children: (endSpace: number) => ReactNode;
  /** What stands above the composer, at its right end. */
  readonly floating?: ReactNode;
  readonly dock: ReactNode;
  readonly keyboard?: { readonly open: boolean; readonly height: number };
}

/** The page of a conversation: the same places for everything from the first frame on, whether the session exists already or not. */
export function ConversationFrame({ ref, onLayout, onBack, bar, tools, children, floating, dock, keyboard }: ConversationFrameProps) {
  const styles = useStyles();
  const { colors, noticeRoom } = useTheme();
  const { top, bottom } = useSafeAreaInsets();
  const [dockHeight, setDockHeight] = useState(FIRST_DOCK);
  const lift = keyboard?.height ?? 0;
  return (
    <View ref={ref} onLayout={onLayout} {...useEdgeSwipe(onBack)} style={[styles.page, { paddingTop: top + noticeRoom }]}>
      {bar}
      {tools}
      <RelayAllowanceBanner />
      <View style={styles.body}>
        {children(dockHeight + lift + GAP)}
        <View
          onLayout={({ nativeEvent: { layout } }) => {
            // Behind another page it has no size.
            if (layout.height > 0) setDockHeight(layout.height);
          }}
          style={[styles.dock, { bottom: lift }]}
        >
          <LinearGradient colors={[`${colors.bgBase}00`, colors.bgBase]} style={styles.fade} />
          {floating}
          <View style={[styles.ground, { paddingBottom: keyboard?.open === true ? 0 : Math.max(bottom, 8) + 8 }]}>{dock}</View>
        </View>
      </View>
    </View>
  );
}

const GAP = 20;
/** The composer with one line, until it has been measured. */
const FIRST_DOCK = 82;

const useStyles = makeStyles(({ colors, spacing }) => ({
  page: { flex: 1, backgroundColor: colors.bgBase },
  body: { flex: 1 },
  dock: { position: 'absolute', left: 0, right: 0, pointerEvents: 'box-none' },
  fade: { height: 14, pointerEvents: 'none' },
  ground: { paddingHorizontal: spacing.md, backgroundColor: colors.bgBase },
}));
