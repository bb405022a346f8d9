import { View } from 'react-native';
import { formatCreditBalance as formatPoints } from '../../features/control-plane/clients/model/credits';
import { makeStyles } from '../../theme/make-styles';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import type { RechargeProduct } from './payment-order';
import { rechargeTexts as texts } from './texts';

interface PackCardProps {
  readonly pack: RechargeProduct;
  readonly chosen: boolean;
  readonly onChoose: (pack: RechargeProduct) => void;
}

/** How many credits a pack has, and what it costs. */
export function PackCard({ pack, chosen, onChoose }: PackCardProps) {
  const styles = useStyles();
  const { name, totalPoints, bonusPoints, price } = pack;
  return (
    <Pressable
      role="radio"
      aria-label={texts.packSpoken(name, formatPoints(totalPoints), price)}
      aria-checked={chosen}
      onPress={() => {
        onChoose(pack);
      }}
      style={[styles.card, chosen && styles.chosen]}
    >
      <Text variant="caption" tone="quiet" numberOfLines={1}>
        {name}
      </Text>
      <View style={styles.line}>
        <Text variant="title" style={styles.number}>
          {formatPoints(totalPoints)}
        </Text>
        <Text variant="caption" tone="quiet">
          {texts.credits}
        </Text>
      </View>
      <Text variant="caption" tone="ok" style={styles.number}>
        {bonusPoints === 0 ? ' ' : texts.bonus(formatPoints(bonusPoints))}
      </Text>
      <Text variant="label" tone={chosen ? 'accent' : 'plain'} style={[styles.number, styles.price]}>
        {price}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ panel, colors, spacing }) => ({
  card: {
    ...panel,
    flex: 1,
    minHeight: 112,
    gap: spacing.xxs,
    // With the border 14 and 12, also when that is twice as wide.
    paddingHorizontal: 13,
    paddingVertical: 11,
  },
  chosen: { paddingHorizontal: 12, paddingVertical: 10, borderWidth: 2, borderColor: colors.accent },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: spacing.xs },
  number: { fontVariant: ['tabular-nums'] },
  price: { marginTop: 'auto' },
}));
