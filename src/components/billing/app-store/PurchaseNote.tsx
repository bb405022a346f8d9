import { View } from 'react-native';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Button } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import { Text } from '../../ui/Text';
import { rechargeTexts as texts } from '../texts';

interface PurchaseNoteProps {
  readonly kind: 'notice' | 'error';
  readonly text: string;
  readonly onRetry: (() => void) | null;
}

/** How it stands with a purchase, and the way on when there is one. */
export function PurchaseNote({ kind, text, onRetry }: PurchaseNoteProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const failed = kind === 'error';
  return (
    <View role="alert" style={[styles.box, failed && styles.failed]}>
      <Icon name={failed ? 'alert-circle' : 'clock'} size={16} color={failed ? colors.danger : colors.text2} />
      <Text variant="caption" tone={failed ? 'danger' : 'quiet'} style={styles.words}>
        {text}
      </Text>
      {onRetry !== null && <Button kind="secondary" size="small" label={texts.retry} onPress={onRetry} />}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: radius.sm,
    backgroundColor: colors.inputFill,
  },
  failed: { backgroundColor: colors.dangerSoft },
  words: { flex: 1 },
}));
