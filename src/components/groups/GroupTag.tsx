import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';

/** What somebody or something is, in one word. Groups and assistants have a colour of their own. */
export function GroupTag({ label, lit }: { readonly label: string; readonly lit: boolean }) {
  const styles = useStyles();
  return (
    <View style={[styles.tag, lit && styles.lit]}>
      <Text variant="tiny" tone="quiet" inBar numberOfLines={1} style={[styles.label, lit && styles.litLabel]}>
        {label}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, group }) => ({
  tag: { flexShrink: 0, paddingHorizontal: 7, paddingVertical: 2.5, borderRadius: 10, backgroundColor: colors.inputFill },
  lit: { backgroundColor: group.tag },
  label: { fontWeight: '600' },
  litLabel: { color: group.text },
}));
