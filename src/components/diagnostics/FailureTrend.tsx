import { useState } from 'react';
import { View } from 'react-native';
import { HOUR } from '../../../lib/clock';
import { locale } from '../../platform/locale';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Circle, Path, Polyline, Svg } from '../ui/images/svg';
import { RowGroup } from '../ui/rows/RowGroup';
import { Text } from '../ui/Text';
import { steppable } from '../ui/touch/steppable';
import { usePageWidth } from '../ui/use-page-width';
import type { FailureSummary } from './failure-summary';
import type { HistoryTexts } from './texts';

const HEIGHT = 85;
/** Where nothing failed, and how far above it the worst hour stands. */
const GROUND = 75;
const RISE = 67;
const EDGE = 8;

interface Point {
  readonly x: number;
  readonly y: number;
}

/** The hours that have records, in unbroken runs. */
function runsOf({ hours }: FailureSummary, pointOf: (hour: number) => Point): readonly (readonly Point[])[] {
  const runs: Point[][] = [];
  for (const [at, { attempts }] of hours.entries()) {
    if (attempts === 0) continue;
    if ((hours[at - 1]?.attempts ?? 0) === 0) runs.push([]);
    runs.at(-1)?.push(pointOf(at));
  }
  return runs;
}

/** The failures of each hour. A tap, or a swipe of a screen reader, asks for one of them. */
export function FailureTrend({ summary, texts }: { readonly summary: FailureSummary; readonly texts: HistoryTexts }) {
  const styles = useStyles();
  const { colors } = useTheme();
  const { hours, from, to } = summary;
  const last = hours.length - 1;
  const [chosen, setChosen] = useState(last);
  const choose = (at: number) => {
    setChosen(Math.max(0, Math.min(last, at)));
  };

  const width = Math.max(160, usePageWidth() - 44);
  const step = (width - 2 * EDGE) / last;
  const top = hours.reduce((most, { failures }) => Math.max(most, failures), 1);
  const pointOf = (at: number): Point => ({ x: EDGE + at * step, y: GROUND - (RISE * (hours[at]?.failures ?? 0)) / top });
  const runs = runsOf(summary, pointOf);
  const cursor = pointOf(chosen);

  const format = new Intl.DateTimeFormat(locale.current(), { month: 'numeric', day: 'numeric', hour: '2-digit', minute: '2-digit' });
  const { hour = from, attempts = 0, failures = 0 } = hours[chosen] ?? {};
  const span = `${format.format(Math.max(hour, from))} – ${format.format(Math.min(hour + HOUR, to))}`;
  const said = `${span}：${attempts > 0 ? texts.failed(failures) : texts.noRecords}`;

  return (
    <RowGroup style={styles.card}>
      <View style={styles.words}>
        <Text variant="label">{texts.perHour}</Text>
        <Text variant="caption" tone="faint">
          {texts.scale(top)}
        </Text>
      </View>
      <View
        role="slider"
        aria-label={texts.perHour}
        aria-valuetext={said}
        {...steppable((by) => {
          choose(chosen + by);
        })}
        onStartShouldSetResponder={() => true}
        onResponderRelease={({ nativeEvent }) => {
          choose(Math.round((nativeEvent.locationX - EDGE) / step));
        }}
        style={{ width, height: HEIGHT }}
      >
        {/* A tap is measured from the edge of the whole, not of the line that it meets. */}
        <Svg width={width} height={HEIGHT} pointerEvents="none">
          <Path d={`M${EDGE} ${GROUND}H${width - EDGE}`} stroke={colors.hairlineStrong} />
          <Path d={`M${cursor.x} 4V78`} stroke={colors.text2} strokeWidth={1.5} />
          {runs.map((run) => (
            <Polyline
              key={run[0]?.x}
              points={run.map(({ x, y }) => `${x},${y}`).join(' ')}
              fill="none"
              stroke={colors.accent}
              strokeWidth={2}
              strokeLinejoin="round"
            />
          ))}
          {runs.flat().map(({ x, y }) => (
            <Circle key={x} cx={x} cy={y} r={1.45} fill={colors.accent} />
          ))}
          {attempts > 0 && <Circle cx={cursor.x} cy={cursor.y} r={5} fill={colors.text1} stroke={colors.bgPanel} strokeWidth={2} />}
        </Svg>
      </View>
      <View style={[styles.words, styles.ends]}>
        <Text variant="caption" tone="faint" style={styles.number}>
          {format.format(from)}
        </Text>
        <Text variant="caption" tone="faint" style={styles.number}>
          {format.format(to)}
        </Text>
      </View>
      <View style={styles.chosen}>
        <Text variant="label" style={styles.number}>
          {said}
        </Text>
      </View>
    </RowGroup>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  // Narrower at the sides than other cards: the curve and the words begin at one edge.
  card: { gap: spacing.sm, paddingTop: spacing.md + 2, paddingHorizontal: 5, paddingBottom: spacing.md },
  words: { paddingHorizontal: EDGE, gap: spacing.xxs },
  ends: { flexDirection: 'row', justifyContent: 'space-between' },
  number: { fontVariant: ['tabular-nums'] },
  chosen: { marginHorizontal: EDGE, paddingTop: spacing.sm + 2, borderTopWidth: 1, borderTopColor: colors.hairline },
}));
