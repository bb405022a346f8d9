import { LinearGradient } from 'expo-linear-gradient';
import { View } from 'react-native';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { StatusDot } from '../../ui/StatusDot';
import { Text } from '../../ui/Text';
import { formatScannedAt } from './qr-ticket';
import { qrLoginTexts as texts } from './texts';

interface QrConfirmCardProps {
  readonly pcName: string;
  readonly scannedAt: number;
  readonly confirming: boolean;
  readonly onConfirm: () => void;
  readonly onCancel: () => void;
}

/** Whose code it was. The name is what the user checks. */
export function QrConfirmCard({ pcName, scannedAt, confirming, onConfirm, onCancel }: QrConfirmCardProps) {
  const styles = useStyles();
  const { colors, ctaGradient } = useTheme();
  return (
    <View aria-label={texts.confirmSpoken} style={styles.panel}>
      <View style={styles.head}>
        <View style={styles.badge}>
          <Icon name="check" size={16} color={colors.ok} />
        </View>
        <Text variant="title" role="heading">
          {texts.scanned}
        </Text>
      </View>
      <View style={styles.computer}>
        <LinearGradient colors={ctaGradient} start={{ x: 0, y: 0 }} end={{ x: 1, y: 1 }} style={styles.icon}>
          <Icon name="monitor" size={22} color="#FFFFFF" />
        </LinearGradient>
        <View style={styles.words}>
          <Text variant="title" numberOfLines={1}>
            {pcName}
          </Text>
          <Text variant="caption" tone="quiet" numberOfLines={1}>
            {scannedAt === 0 ? texts.computer : texts.scannedAt(formatScannedAt(scannedAt))}
          </Text>
        </View>
        <StatusDot tone="ok" />
        <Text variant="caption" tone="ok">
          {texts.online}
        </Text>
      </View>
      <Button label={confirming ? texts.confirming : texts.confirm} spoken={texts.confirm} busy={confirming} onPress={onConfirm} />
      <Button kind="plain" label={texts.cancel} disabled={confirming} onPress={onCancel} />
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  panel: { flex: 1, justifyContent: 'center', paddingHorizontal: spacing.xl + 4, gap: spacing.xs },
  head: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm + 2 },
  badge: {
    width: 28,
    height: 28,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.full,
    backgroundColor: colors.okSoft,
  },
  computer: {
    minHeight: 68,
    marginVertical: spacing.md,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    padding: spacing.md,
    borderRadius: radius.xl,
    backgroundColor: colors.bgPanel2,
  },
  icon: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: radius.md },
  words: { flex: 1, minWidth: 0, marginLeft: spacing.xs, gap: spacing.xxs },
}));
