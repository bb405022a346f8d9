import { memo } from 'react';
import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { AppLinkedText } from '../conversation-rows/AppLinkedText';
import { formatDurationMs } from '../conversation-rows/formats';
import { Mono } from '../conversation-rows/Mono';
import { EndTag } from '../conversation-rows/RowPlates';
import { useNow } from '../conversation-rows/use-now';
import { Icon } from '../ui/Icon';
import { createMotion } from '../ui/motion/create-motion';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { conversationTexts as texts } from './texts';

interface TailStatusProps {
  readonly label: string;
  /** The last words of a thought. */
  readonly ticker?: string | undefined;
  readonly tokens?: string | undefined;
  /** When it began; the clock runs from there. Without it `elapsedMs` stands still. */
  readonly sinceMs?: number | undefined;
  readonly elapsedMs?: number | undefined;
  readonly queued?: readonly string[] | undefined;
  /** How often the clock goes on. */
  readonly tickMs?: number;
}

/** What the computer is doing right now, and the messages that wait behind it. */
export const TailStatus = memo(function TailStatus({ queued = [], ...activity }: TailStatusProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  return (
    <View>
      <Activity {...activity} />
      {queued.map((text, index) => (
        <View key={index} accessible aria-label={texts.queued(text)} style={styles.queued}>
          <View style={styles.clock}>
            <Icon name="clock" size={14} color={ink.faint} />
          </View>
          <Text variant="line" tone="quiet" numberOfLines={1} style={styles.text}>
            <AppLinkedText text={text} />
          </Text>
          <EndTag>{texts.waits}</EndTag>
        </View>
      ))}
    </View>
  );
});

function Activity({ label, ticker = '', tokens = '', sinceMs, elapsedMs, tickMs = 1000 }: Omit<TailStatusProps, 'queued'>) {
  const styles = useStyles();
  // Large letters leave room for what goes on and how long.
  const isRoomy = useIsRoomy();
  const now = useNow(sinceMs !== undefined, tickMs);
  const elapsed = sinceMs === undefined ? elapsedMs : now - sinceMs;
  return (
    // Its clock and its words change all the time: whoever wants to hear them goes there.
    <View accessible role="status" aria-live="off" aria-label={texts.generating(label)} style={styles.line}>
      <View aria-hidden style={styles.diamonds}>
        <LeftDiamond style={styles.diamond} />
        <RightDiamond style={styles.diamond} />
      </View>
      <Pulse style={styles.label}>
        <Text variant="label" numberOfLines={1}>
          {label}
        </Text>
      </Pulse>
      <Text variant="caption" tone="faint" numberOfLines={1} style={styles.ticker}>
        {isRoomy ? ticker : ''}
      </Text>
      {tokens !== '' && isRoomy && <Mono tiny>{tokens}</Mono>}
      {elapsed !== undefined && <Mono tone="quiet">{formatDurationMs(Math.max(0, elapsed))}</Mono>}
    </View>
  );
}

/** Two squares that cross and swap size and brightness twice in a round. */
const swing = (side: 1 | -1) => {
  const away = { translateX: side * 5.5, scale: side > 0 ? 1.15 : 0.85, opacity: side > 0 ? 0.5 : 0.95 };
  const back = { translateX: side * -5.5, scale: side > 0 ? 0.85 : 1.15, opacity: side > 0 ? 0.95 : 0.5 };
  return createMotion({
    ms: 1800,
    frames: [
      { ...away, rotate: '45deg' },
      { ...back, rotate: '135deg' },
      { ...away, rotate: '225deg' },
    ],
  });
};
const LeftDiamond = swing(-1);
const RightDiamond = swing(1);
const Pulse = createMotion({ ms: 2400, frames: [{ opacity: 1 }, { opacity: 0.45 }, { opacity: 1 }] });

const useStyles = makeStyles(({ colors, spacing }) => ({
  line: { minHeight: 28, flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingHorizontal: 2 },
  diamonds: { width: 22, height: 22, alignItems: 'center', justifyContent: 'center' },
  diamond: { position: 'absolute', width: 7, height: 7, backgroundColor: colors.accentBright },
  label: { flexShrink: 1 },
  ticker: { flex: 1, minWidth: 0, fontStyle: 'italic' },
  queued: { minHeight: 28, flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingHorizontal: 2 },
  clock: { width: 22, alignItems: 'center' },
  text: { flex: 1, minWidth: 0 },
}));
