import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Text } from '../ui/Text';
import type { FormAlert as Alert } from './use-sign-in';

export const ALERT_HEIGHT = 50;

/** Takes no room while there is nothing to say, but stands there: a screen reader speaks only of what changes in it. */
export function FormAlert({ alert }: { readonly alert: Alert | null }) {
  const styles = useStyles();
  const { colors } = useTheme();
  return (
    <View aria-live="polite" style={alert === null ? styles.nothing : styles.place}>
      {alert !== null && (
        <View style={[styles.alert, alert.kind === 'ok' ? styles.ok : styles.error]}>
          <Icon
            name={alert.kind === 'ok' ? 'check-circle' : 'alert-circle'}
            size={16}
            color={alert.kind === 'ok' ? colors.ok : colors.danger}
          />
          <Text variant="caption" tone={alert.kind === 'ok' ? 'ok' : 'danger'} style={styles.text}>
            {alert.text}
          </Text>
        </View>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  place: { minHeight: ALERT_HEIGHT, justifyContent: 'center' },
  // The gap of the form after it.
  nothing: { marginBottom: -spacing.md },
  alert: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: radius.sm,
  },
  error: { backgroundColor: colors.dangerSoft },
  ok: { backgroundColor: colors.okSoft },
  text: { flex: 1 },
}));
