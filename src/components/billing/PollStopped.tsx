import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Text } from '../ui/Text';
import { rechargeTexts as texts } from './texts';

/** The order is no longer asked for, and what that means to somebody who has paid. */
export function PollStopped({ reason }: { readonly reason: string }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View role="alert" style={styles.box}>
      <Icon name="alert-circle" size={16} color={colors.danger} />
      <View style={styles.words}>
        <Text variant="caption" tone="danger">
          {texts.stopped(reason)}
        </Text>
        <Text variant="caption" tone="quiet">
          {texts.stoppedHint}
        </Text>
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  box: {
    flexDirection: 'row',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: radius.sm,
    backgroundColor: colors.dangerSoft,
  },
  words: { flex: 1, gap: spacing.xs },
}));
