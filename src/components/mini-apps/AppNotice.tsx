import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { clock } from '../../platform/clock';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Button, type ButtonProps } from '../ui/Button';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';

const LATE_MS = 300;

interface AppNoticeProps {
  /** Without one something is under way. */
  readonly icon?: IconName;
  readonly text: string;
  readonly quiet?: boolean;
  readonly action?: Pick<ButtonProps, 'label' | 'icon' | 'onPress'>;
  readonly leave?: Pick<ButtonProps, 'label' | 'onPress'>;
}

/** Stands in the place of an app's page. */
export function AppNotice({ icon, text, quiet = icon === undefined, action, leave }: AppNoticeProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  const isLate = useLate();
  // Most of what is waited for is there before one could read of it.
  if (icon === undefined && !isLate) return <View style={styles.notice} />;
  return (
    <View style={styles.notice}>
      {icon === undefined ? <Spinner size="large" /> : <Icon name={icon} size={30} color={ink.faint} />}
      <Text variant="reading" tone={quiet ? 'quiet' : 'plain'} aria-live="polite" style={styles.text}>
        {text}
      </Text>
      {action !== undefined && <Button kind="secondary" size="large" {...action} style={styles.action} />}
      {leave !== undefined && <Button kind="plain" size="large" {...leave} style={styles.leave} />}
    </View>
  );
}

function useLate(): boolean {
  const [isLate, setLate] = useState(false);
  useEffect(
    () =>
      clock.schedule(() => {
        setLate(true);
      }, LATE_MS),
    [],
  );
  return isLate;
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  notice: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    paddingHorizontal: 40,
    backgroundColor: colors.bgBase,
  },
  text: { textAlign: 'center', marginTop: 6, marginBottom: spacing.md },
  action: { minWidth: 200, minHeight: 48 },
  leave: { minWidth: 140 },
}));
