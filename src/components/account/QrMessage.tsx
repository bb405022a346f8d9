import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Text } from '../ui/Text';
import type { FormAlert } from './use-sign-in';

/** Lies over the picture: nobody loses the code because a message pushed it away. */
export function QrMessage({ alert }: { readonly alert: FormAlert | null }) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  const ok = alert?.kind === 'ok';
  return (
    <View aria-live="polite" style={styles.place}>
      {alert !== null && (
        <View style={styles.ground}>
          <View style={[styles.message, { backgroundColor: ok ? colors.okSoft : colors.dangerSoft }]}>
            <Icon name={ok ? 'check-circle' : 'alert-circle'} size={16} color={ok ? ink.ok : ink.danger} />
            <Text variant="caption" tone={ok ? 'ok' : 'danger'} style={styles.words}>
              {alert.text}
            </Text>
          </View>
        </View>
      )}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  place: { position: 'absolute', top: spacing.sm, left: spacing.sm, right: spacing.sm, pointerEvents: 'none' },
  // The tint alone would let a bright picture through.
  ground: { borderRadius: radius.sm, overflow: 'hidden', backgroundColor: colors.bgElevated },
  message: { flexDirection: 'row', gap: spacing.sm, paddingHorizontal: spacing.md, paddingVertical: spacing.sm },
  words: { flex: 1 },
}));
