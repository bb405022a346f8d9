import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Pressable } from '../ui/Pressable';
import { Text } from '../ui/Text';
import type { ProviderLine } from './model-list';
import { modelTexts as texts } from './texts';

interface ProviderRowProps {
  readonly provider: ProviderLine;
  readonly onFold: () => void;
}

/** Whose the models below are. It folds them away. */
export function ProviderRow({ provider: { name, count, isOpen }, onFold }: ProviderRowProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  return (
    <Pressable role="button" aria-label={texts.provider(name, count, isOpen)} aria-expanded={isOpen} onPress={onFold} style={styles.row}>
      <Icon name={isOpen ? 'chevron-down' : 'chevron-right'} size={14} color={ink.faint} />
      <Text variant="label" tone="quiet" numberOfLines={1} style={styles.name}>
        {name}
      </Text>
      <Text variant="caption" tone="faint">
        {texts.count(count)}
      </Text>
    </Pressable>
  );
}

const useStyles = makeStyles(({ spacing, size }) => ({
  row: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', gap: spacing.sm, paddingHorizontal: spacing.xl },
  name: { flex: 1, minWidth: 0 },
}));
