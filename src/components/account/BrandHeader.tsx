import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { BrandMark } from './BrandMark';
import { signInTexts } from './texts';

/** Compact beside an open keyboard, so that the form keeps its place. */
export function BrandHeader({ compact }: { readonly compact: boolean }) {
  const styles = useStyles();
  return (
    <View style={[styles.header, compact && styles.compact]}>
      <BrandMark size={compact ? 32 : 72} />
      <Text variant={compact ? 'title' : 'hero'}>Orvo</Text>
      {!compact && <Text tone="quiet">{signInTexts.slogan}</Text>}
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  header: { alignItems: 'center', gap: spacing.sm, paddingVertical: spacing.lg },
  compact: { flexDirection: 'row', justifyContent: 'center', paddingVertical: spacing.xs },
}));
