import { View } from 'react-native';
import type { UsageStats } from '../../features/control-plane/storage/model/display-payloads';
import { makeStyles } from '../../theme/make-styles';
import { formatTokenCount } from '../conversation-rows/formats';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { usageTexts as texts } from './texts';

interface Cost {
  readonly costCny: number | null;
  readonly costUsd: number | null;
}

function formatCost({ costCny, costUsd }: Cost): string {
  if (costCny !== null) return `¥${costCny.toFixed(3)}`;
  return costUsd === null ? texts.noCost : `$${costUsd.toFixed(3)}`;
}

/** The sums, and which model had what share in them. */
export function UsageFigures({ usage: { totals, byModel } }: { readonly usage: UsageStats }) {
  const styles = useStyles();
  return (
    <>
      <View style={styles.totals}>
        <Figure value={formatTokenCount(totals.tokens)} name={texts.tokens} />
        <Figure wide value={formatCost(totals)} name={texts.cost} />
        <Figure value={String(totals.messages)} name={texts.messages} />
      </View>
      {byModel.length === 0 ? (
        <Text variant="caption" tone="quiet" style={styles.empty}>
          {texts.emptyRange}
        </Text>
      ) : (
        <View>
          {byModel.map((entry) => (
            <ModelRow key={entry.model} entry={entry} total={totals.tokens} />
          ))}
        </View>
      )}
    </>
  );
}

function Figure({ value, name, wide = false }: { readonly value: string; readonly name: string; readonly wide?: boolean }) {
  const styles = useStyles();
  const isRoomy = useIsRoomy();
  return (
    <View accessible style={isRoomy ? [styles.figure, wide && styles.wide] : styles.line}>
      <Text variant="heading" numberOfLines={1} adjustsFontSizeToFit style={styles.number}>
        {value}
      </Text>
      <Text variant="caption" tone="faint">
        {name}
      </Text>
    </View>
  );
}

function ModelRow({ entry, total }: { readonly entry: UsageStats['byModel'][number]; readonly total: number }) {
  const styles = useStyles();
  const isRoomy = useIsRoomy();
  const { model, tokens } = entry;
  const slash = Math.max(0, model.indexOf('/'));
  const share = total > 0 ? Math.round((tokens / total) * 100) : 0;
  return (
    <View accessible style={[styles.model, !isRoomy && styles.stacked]}>
      <View style={[styles.words, !isRoomy && styles.whole]}>
        <Text numberOfLines={1}>{slash === 0 ? model : model.slice(slash + 1)}</Text>
        <Text variant="caption" tone="quiet">
          {texts.model(model.slice(0, slash), formatTokenCount(tokens), share)}
        </Text>
      </View>
      <Text variant="label" style={styles.number}>
        {formatCost(entry)}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  totals: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm, paddingHorizontal: spacing.sm },
  figure: { flexGrow: 1, flexShrink: 1, flexBasis: 80 },
  wide: { flexGrow: 1.4, flexBasis: 110 },
  // Large figures stand one below the other, each beside its name.
  line: { width: '100%', flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: spacing.sm },
  number: { fontVariant: ['tabular-nums'] },
  empty: { textAlign: 'center', paddingVertical: spacing.md },
  model: {
    minHeight: 60,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.sm,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
  // With large text the cost stands below, so that the name can be read.
  stacked: { flexWrap: 'wrap', columnGap: spacing.md, rowGap: 0, paddingVertical: spacing.sm },
  words: { flex: 1, minWidth: 0, gap: spacing.xxs },
  whole: { flexBasis: '100%' },
}));
