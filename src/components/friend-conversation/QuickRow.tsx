import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Chip } from '../ui/Chip';
import { Icon } from '../ui/Icon';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { requestTexts as texts } from './texts';

interface QuickRowProps {
  /** The one that is under way. */
  readonly busy: string | null;
  readonly onRequest: () => void;
  readonly onShare: () => void;
}

/** What friends do here besides writing. */
export function QuickRow({ busy, onRequest, onShare }: QuickRowProps) {
  const styles = useStyles();
  const { colors } = useTheme();
  const ways = [
    { name: 'request', label: texts.request, icon: 'shield', onPress: onRequest },
    { name: 'share', label: texts.share, icon: 'share', onPress: onShare },
  ] as const;
  return (
    <View style={styles.row}>
      {ways.map(({ name, label, icon, onPress }) => (
        <Chip key={name} aria-label={label} aria-busy={busy === name} onPress={onPress}>
          {busy === name ? <Spinner size={15} /> : <Icon name={icon} size={15} color={colors.text2} />}
          <Text variant="line" inBar>
            {label}
          </Text>
        </Chip>
      ))}
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: spacing.sm, marginBottom: spacing.xs },
}));
