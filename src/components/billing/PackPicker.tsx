import { View } from 'react-native';
import { formatCreditBalance as formatPoints } from '../../features/control-plane/clients/model/credits';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { RowGroup } from '../ui/rows/RowGroup';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { PackCard } from './PackCard';
import type { RechargeProduct } from './payment-order';
import { rechargeTexts as texts } from './texts';

interface PacksProps {
  readonly packs: readonly RechargeProduct[];
  readonly chosen: RechargeProduct | null;
  readonly loading: boolean;
  /** Stands in place of the packs. */
  readonly error: string | null;
  readonly onChoose: (pack: RechargeProduct) => void;
  /** Null when another try makes no sense. */
  readonly onRetry: (() => void) | null;
}

interface PackPickerProps extends PacksProps {
  /** In credits; null before it was read. */
  readonly balance: number | null;
  readonly note: string;
}

/** The credits that the user has, and the packs that can be bought. */
export function PackPicker({ balance, note, ...packs }: PackPickerProps) {
  const styles = useStyles();
  return (
    <>
      <RowGroup style={styles.balance}>
        <Text variant="caption" tone="quiet">
          {texts.balance}
        </Text>
        <View aria-label={texts.balanceSpoken} style={styles.line}>
          <Text variant="heading" style={styles.number}>
            {balance === null ? texts.nothing : formatPoints(balance)}
          </Text>
          <Text variant="line" tone="quiet">
            {texts.credits}
          </Text>
        </View>
        <Text variant="caption" tone="faint">
          {texts.balanceNote}
        </Text>
      </RowGroup>
      <View style={[styles.line, styles.section]}>
        <Text variant="label" role="heading">
          {texts.packs}
        </Text>
        <Text variant="caption" tone="faint">
          {note}
        </Text>
      </View>
      <Packs {...packs} />
    </>
  );
}

function Packs({ packs, chosen, loading, error, onChoose, onRetry }: PacksProps) {
  const styles = useStyles();
  const isRoomy = useIsRoomy();
  if (loading || error !== null || packs.length === 0) {
    return (
      <View aria-live="polite" aria-busy={loading} style={styles.instead}>
        {loading && <Spinner />}
        <Text tone={!loading && error !== null ? 'danger' : 'quiet'} style={styles.words}>
          {loading ? texts.loading : (error ?? texts.noPacks)}
        </Text>
        {!loading && error !== null && onRetry !== null && <Button kind="secondary" label={texts.retry} onPress={onRetry} />}
      </View>
    );
  }
  const pairs = packs.flatMap((each, place) => (place % 2 === 0 ? [[each, packs[place + 1]] as const] : []));
  return (
    <View role="radiogroup" aria-label={texts.packsSpoken} style={styles.packs}>
      {pairs.map(([left, right]) => (
        <View key={left.id} style={[styles.pair, !isRoomy && styles.column]}>
          <PackCard pack={left} chosen={left === chosen} onChoose={onChoose} />
          {right === undefined ? <View style={styles.cell} /> : <PackCard pack={right} chosen={right === chosen} onChoose={onChoose} />}
        </View>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  balance: { paddingHorizontal: spacing.lg, paddingTop: spacing.md, paddingBottom: spacing.lg - 2 },
  line: { flexDirection: 'row', alignItems: 'baseline', gap: spacing.xs },
  number: { fontVariant: ['tabular-nums'], flexShrink: 1 },
  section: { marginTop: spacing.md, gap: spacing.sm },
  // As high as two rows of packs, so that the button below stays where it is.
  instead: { minHeight: 236, alignItems: 'center', justifyContent: 'center', gap: spacing.md },
  words: { textAlign: 'center' },
  packs: { gap: spacing.md },
  pair: { flexDirection: 'row', gap: spacing.md },
  column: { flexDirection: 'column' },
  // Widths are shared out beyond the padding, so this needs that of a card.
  cell: { flex: 1, paddingHorizontal: 14 },
}));
