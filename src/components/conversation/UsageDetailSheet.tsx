import { StyleSheet, useWindowDimensions, View } from 'react-native';
import type { UsageLine } from '../../features/control-plane/sessions/model/rows/chat-row';
import { makeStyles } from '../../theme/make-styles';
import { useOpenModal } from '../shell/use-open-modal';
import { StatusModal } from '../status/StatusModal';
import { IconButton } from '../ui/IconButton';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { usePageWidth } from '../ui/use-page-width';
import { conversationTexts, usageTexts as texts } from './texts';
import { buildUsageDetailRows } from './usage';
import { useSpeedBadge, type SpeedOf } from './use-speed-badge';

interface UsageDetailSheetProps {
  readonly line: UsageLine;
  readonly speedOf: SpeedOf;
  /** Where the tools above the conversation end. */
  readonly top: number;
  readonly onClose: () => void;
}

/** What a session has used, right under the ring that opens it. */
export function UsageDetailSheet({ line, speedOf, top, onClose }: UsageDetailSheetProps) {
  const styles = useStyles();
  useOpenModal('usage-detail');
  const speedBadge = useSpeedBadge(speedOf);
  const { width } = useWindowDimensions();
  const besidePage = (width - usePageWidth()) / 2;
  return (
    <StatusModal transparent animationType="fade" onRequestClose={onClose}>
      <View style={styles.window}>
        <Pressable role="button" aria-label={texts.dismiss} onPress={onClose} style={() => [StyleSheet.absoluteFill, styles.ground]} />
        <View
          role="dialog"
          aria-modal
          aria-label={texts.title}
          tabIndex={-1}
          style={[styles.card, { top: top + GAP, right: besidePage + MARGIN, minWidth: Math.min(WIDTH, width - 2 * MARGIN) }]}
        >
          <View style={styles.head}>
            <Text variant="label" role="heading" style={styles.title}>
              {texts.title}
            </Text>
            <IconButton icon="x" label={conversationTexts.close} onPress={onClose} style={styles.close} />
          </View>
          {buildUsageDetailRows(line, speedBadge).map(({ label, value }) => (
            <View key={label} style={styles.row}>
              <Text variant="line" tone="quiet">
                {label}
              </Text>
              <Text variant="caption" style={styles.value}>
                {value}
              </Text>
            </View>
          ))}
        </View>
      </View>
    </StatusModal>
  );
}

const GAP = 6;
const WIDTH = 232;
const MARGIN = 12;

const useStyles = makeStyles(({ colors, spacing, radius, monoFont }) => ({
  window: { flex: 1 },
  ground: { backgroundColor: 'rgba(0,0,0,0.35)' },
  card: {
    outlineWidth: 0,
    position: 'absolute',
    maxWidth: '92%',
    paddingHorizontal: 14,
    paddingTop: spacing.xs,
    paddingBottom: 10,
    borderRadius: radius.lg,
    borderWidth: 1,
    borderColor: colors.hairlineStrong,
    backgroundColor: colors.bgPanel2,
  },
  head: { minHeight: 40, flexDirection: 'row', alignItems: 'center' },
  title: { flex: 1 },
  close: { marginVertical: -2, marginRight: -12 },
  // Beside large letters a figure stands below what it counts.
  row: {
    minHeight: 27,
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: spacing.md,
  },
  value: { flexShrink: 1, textAlign: 'right', fontFamily: monoFont, letterSpacing: -0.2 },
}));
