import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { BrandMark } from './BrandMark';
import { signInTexts } from './texts';

/**
 * At the same place wherever it is shown, so that it stands still while what is below it changes. Compact where a form needs the
 * room.
 */
export function BrandHeader({ compact }: { readonly compact: boolean }) {
  const styles = useStyles();
  return (
    <View style={compact ? styles.compact : styles.header}>
      <BrandMark size={compact ? 32 : 72} />
      <Text variant={compact ? 'title' : 'hero'} style={!compact && styles.name}>
        Orvo
      </Text>
      {!compact && <Text tone="quiet">{signInTexts.slogan}</Text>}
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  header: { alignItems: 'center', gap: spacing.xs, paddingTop: 88 },
  name: { marginTop: spacing.xs },
  compact: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: spacing.sm, paddingVertical: spacing.xs },
}));
