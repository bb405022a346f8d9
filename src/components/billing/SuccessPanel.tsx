import { View } from 'react-native';
import { formatCreditBalance } from '../../features/control-plane/clients/model/credits';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { Icon } from '../ui/Icon';
import { Text } from '../ui/Text';
import { payTexts as texts } from './texts';

interface SuccessPanelProps {
  /** These three in credits. */
  readonly creditedPoints: number;
  readonly bonusPoints: number;
  readonly balance: number | null;
  readonly onBackToProfile: () => void;
  readonly onRechargeAgain: () => void;
}

const format = (credits: number) => new Intl.NumberFormat('zh-CN', { maximumFractionDigits: 3 }).format(credits);

/** The credits are there. */
export function SuccessPanel({ creditedPoints, bonusPoints, balance, onBackToProfile, onRechargeAgain }: SuccessPanelProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View role="alert" aria-live="assertive" style={styles.panel}>
      <View style={styles.badge}>
        <Icon name="check" size={36} color={colors.ok} />
      </View>
      <Text variant="heading" role="heading">
        {texts.done}
      </Text>
      <Text variant="title" tone="ok">
        {texts.credited(format(creditedPoints))}
      </Text>
      <Text tone="quiet" style={styles.words}>
        {bonusPoints > 0 && texts.withBonus(format(bonusPoints))}
        {balance === null ? texts.balanceElsewhere : texts.newBalance(formatCreditBalance(balance))}
      </Text>
      <View style={styles.buttons}>
        <Button label={texts.toProfile} onPress={onBackToProfile} />
        <Button kind="secondary" label={texts.again} onPress={onRechargeAgain} />
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  panel: { alignItems: 'center', gap: spacing.sm, paddingTop: 80 },
  badge: {
    width: 72,
    height: 72,
    marginBottom: spacing.sm,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.full,
    backgroundColor: colors.okSoft,
  },
  words: { textAlign: 'center' },
  buttons: { alignSelf: 'stretch', marginTop: spacing.xxl, gap: spacing.sm },
}));
