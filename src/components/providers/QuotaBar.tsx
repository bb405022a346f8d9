import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import type { ProviderAccount } from './provider-records';
import { accountTexts as texts } from './texts';

/** How much of an account is used up. Its colour changes only near the end. */
export function QuotaBar({ quota: { label, used, amount, level, resets } }: { readonly quota: ProviderAccount['quotas'][number] }) {
  const styles = useStyles();
  return (
    <View accessible style={styles.quota}>
      <View style={styles.line}>
        <Text variant="caption" tone="quiet" numberOfLines={1} style={styles.label}>
          {label}
        </Text>
        <Text variant="caption" style={styles.amount}>
          {amount}
        </Text>
      </View>
      <View style={styles.track}>
        <View style={[styles.fill, styles[level], { width: `${Math.round(used * 100)}%` }]} />
      </View>
      {resets !== '' && (
        <Text variant="tiny" tone="faint">
          {texts.resets(resets)}
        </Text>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  quota: { gap: spacing.xs },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  label: { flex: 1 },
  amount: { fontVariant: ['tabular-nums'] },
  track: { height: 4, borderRadius: 2, overflow: 'hidden', backgroundColor: colors.inputFillFocus },
  fill: { height: 4, borderRadius: 2 },
  fine: { backgroundColor: colors.accent },
  warning: { backgroundColor: colors.warn },
  exhausted: { backgroundColor: colors.danger },
}));
