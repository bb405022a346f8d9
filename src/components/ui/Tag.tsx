import { View, type StyleProp, type ViewStyle } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from './Text';

interface TagProps {
  readonly text: string;
  /** "warn" waits for the user. */
  readonly tone?: 'quiet' | 'accent' | 'ok' | 'warn';
  readonly style?: StyleProp<ViewStyle>;
}

/** A word or number on something, beside its name. */
export function Tag({ text, tone = 'quiet', style }: TagProps) {
  const styles = useStyles();
  return (
    <View style={[styles.tag, styles[tone], style]}>
      <Text variant="tiny" tone={tone} numberOfLines={1} style={styles.text}>
        {text}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  tag: { minHeight: 20, justifyContent: 'center', paddingHorizontal: 7, borderRadius: 10 },
  quiet: { backgroundColor: colors.inputFill },
  accent: { backgroundColor: colors.accentSoft },
  ok: { backgroundColor: colors.okSoft },
  warn: { borderWidth: 1, borderColor: colors.warn },
  text: { fontWeight: '600' },
}));
