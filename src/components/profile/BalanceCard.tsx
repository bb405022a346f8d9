import { View } from 'react-native';
import { formatCreditBalanceInteger } from '../../features/control-plane/clients/model/credits';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { Card } from '../ui/rows/Card';
import { Text } from '../ui/Text';
import { useIsRoomy } from '../ui/use-is-roomy';
import { BalanceNumber } from './BalanceNumber';
import { accountTexts as texts } from './texts';

export interface BalanceCardProps {
  /** In credits; null when it was never read. */
  readonly balance: number | null;
  /** The last read failed. */
  readonly failed: boolean;
  readonly onRecharge: () => void;
  readonly onStatement: () => void;
}

export function BalanceCard({ balance, failed, onRecharge, onStatement }: BalanceCardProps) {
  const styles = useStyles();
  const isRoomy = useIsRoomy();
  const value = balance === null ? texts.noBalance : formatCreditBalanceInteger(balance);
  const stateOfRead = balance === null ? texts.balanceMissing : texts.balanceOld;
  return (
    <Card label={texts.balance} style={styles.card}>
      <View style={styles.words}>
        <Text variant="caption" tone="quiet">
          {texts.balance}
        </Text>
        <View style={styles.amount}>
          <BalanceNumber key={value} value={value} />
          <Text variant="line" tone="quiet">
            {texts.credits}
          </Text>
        </View>
        <Text variant="caption" tone="faint" numberOfLines={isRoomy ? 1 : undefined}>
          {failed ? stateOfRead : texts.balanceUse}
        </Text>
      </View>
      <View style={styles.buttons}>
        <Button size="small" label={texts.recharge} onPress={onRecharge} style={styles.button} />
        <Button size="small" kind="secondary" label={texts.statement} onPress={onStatement} style={styles.button} />
      </View>
    </Card>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  // The buttons go below where they would leave no room for the number.
  card: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center' },
  words: { flexGrow: 1, flexShrink: 1, flexBasis: 140, minWidth: 0 },
  amount: { flexDirection: 'row', alignItems: 'baseline', gap: spacing.xs },
  button: { paddingHorizontal: spacing.lg },
  buttons: { flexDirection: 'row', gap: spacing.sm },
}));
