import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Circle, Svg } from '../ui/images/svg';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import { usageTexts as texts } from './texts';
import { CTX_RING_CIRCUMFERENCE, CTX_RING_RADIUS, CTX_WARN_COLOR, formatCtxPercent, isContextNearlyFull, ringDashoffset } from './usage';

interface CtxRingProps {
  readonly pct: number | null;
  readonly onPress: () => void;
}

/** Room for two digits, also before the first answer, which brings the ring. */
export const ringPlace = { minWidth: 50 };

/** How much of what the assistant can keep in mind is taken. */
export function CtxRing({ pct, onPress }: CtxRingProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const isFull = isContextNearlyFull(pct);
  const pen = { cx: 8, cy: 8, r: CTX_RING_RADIUS, fill: 'none', strokeWidth: 2.5 };
  return (
    <Pressable role="button" aria-label={texts.open(pct ?? 0)} onPress={onPress} style={styles.ring}>
      <View aria-hidden>
        <Svg width={16} height={16} viewBox="0 0 16 16">
          <Circle {...pen} stroke={colors.hairlineStrong} />
          {/* A round end would show where nothing is taken. */}
          {(pct ?? 0) > 0 && (
            <Circle
              {...pen}
              stroke={isFull ? CTX_WARN_COLOR : ink.faint}
              strokeLinecap="round"
              strokeDasharray={CTX_RING_CIRCUMFERENCE}
              strokeDashoffset={ringDashoffset(pct)}
              transform="rotate(-90 8 8)"
            />
          )}
        </Svg>
      </View>
      <Text variant="tiny" tone="faint" inBar style={[styles.percent, isFull && styles.full]}>
        {formatCtxPercent(pct)}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ ink, monoFont, size }) => ({
  ring: {
    ...ringPlace,
    height: size.touchMin,
    marginVertical: -2,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
    paddingLeft: 6,
  },
  percent: { fontFamily: monoFont, fontWeight: '700' },
  full: { color: ink.amber },
}));
