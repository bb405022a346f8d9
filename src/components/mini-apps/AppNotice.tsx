import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Button, type ButtonProps } from '../ui/Button';
import { Icon } from '../ui/Icon';
import type { IconName } from '../ui/icon-shapes';
import { Late } from '../ui/motion/Late';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';

interface AppNoticeProps {
  /** Without one something is under way. */
  readonly icon?: IconName;
  readonly text: string;
  readonly details?: string | undefined;
  /** It will be over by itself, mostly before one could read of it. */
  readonly passes?: boolean;
  readonly action?: Pick<ButtonProps, 'label' | 'icon' | 'onPress'>;
  readonly leave?: Pick<ButtonProps, 'label' | 'onPress'>;
}

/** Stands in the place of an app's page. */
export function AppNotice({ icon, text, details, passes = icon === undefined, action, leave }: AppNoticeProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  const Words = passes ? Late : View;
  return (
    <View style={styles.notice}>
      <Words style={styles.words}>
        {icon === undefined ? <Spinner size="large" /> : <Icon name={icon} size={30} color={ink.faint} />}
        <Text variant="reading" tone={passes ? 'quiet' : 'plain'} aria-live="polite" style={styles.text}>
          {text}
        </Text>
        {details !== undefined && (
          <Text variant="line" tone="faint" style={styles.details}>
            {details}
          </Text>
        )}
        {action !== undefined && <Button kind="secondary" size="large" {...action} style={styles.action} />}
        {leave !== undefined && <Button kind="plain" size="large" {...leave} style={styles.leave} />}
      </Words>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing }) => ({
  notice: { flex: 1, justifyContent: 'center', paddingHorizontal: 40, backgroundColor: colors.bgBase },
  words: { alignItems: 'center', gap: spacing.sm },
  text: { textAlign: 'center', marginTop: 6, marginBottom: spacing.md },
  details: { textAlign: 'center' },
  action: { minWidth: 200, minHeight: 48 },
  leave: { minWidth: 140 },
}));
