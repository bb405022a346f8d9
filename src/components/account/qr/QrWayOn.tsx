import { StyleSheet, View } from 'react-native';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Button, type ButtonProps } from '../../ui/Button';
import { Icon } from '../../ui/Icon';
import type { IconName } from '../../ui/icon-shapes';
import { Text } from '../../ui/Text';

interface QrWayOnProps {
  readonly icon: IconName;
  readonly spoken: string;
  readonly title: string;
  readonly details: string;
  readonly action: Pick<ButtonProps, 'label' | 'icon' | 'onPress'>;
  readonly other?: Pick<ButtonProps, 'label' | 'onPress'>;
}

/** Why nothing can be scanned now, and the way on. */
export function QrWayOn({ icon, spoken, title, details, action, other }: QrWayOnProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const warns = icon === 'alert-triangle';
  return (
    <View role="alert" aria-live="assertive" aria-label={spoken} style={styles.panel}>
      <View style={[styles.badge, warns && styles.warning]}>
        <Icon name={icon} size={22} color={warns ? colors.warn : colors.text2} />
      </View>
      <Text variant="title" role="heading">
        {title}
      </Text>
      <Text variant="line" tone="quiet" style={styles.words}>
        {details}
      </Text>
      <Button {...action} style={styles.button} />
      {other !== undefined && <Button kind="plain" {...other} />}
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  panel: {
    ...StyleSheet.absoluteFill,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.xs,
    padding: spacing.md,
  },
  badge: {
    width: 44,
    height: 44,
    marginBottom: spacing.xs,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.full,
    backgroundColor: colors.inputFill,
  },
  warning: { backgroundColor: 'rgba(251,191,36,0.14)' },
  words: { textAlign: 'center' },
  // Within the frame.
  button: { minWidth: 176, marginTop: spacing.sm },
}));
