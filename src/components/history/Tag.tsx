import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';

interface TagProps {
  readonly children: string;
  /** "now" for what one works with, "asks" for what waits for the user. */
  readonly kind?: 'plain' | 'now' | 'asks';
}

const tones = { plain: 'quiet', now: 'accent', asks: 'warn' } as const;

/** A word about a row. A long one is cut. */
export function Tag({ children, kind = 'plain' }: TagProps) {
  const styles = useStyles();
  return (
    <View style={[styles.tag, styles[kind]]}>
      <Text variant="tiny" tone={tones[kind]} numberOfLines={1} style={styles.word}>
        {children}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  tag: { minHeight: 20, paddingHorizontal: 7, borderRadius: 10, justifyContent: 'center', flexShrink: 0 },
  plain: { maxWidth: 72, backgroundColor: colors.inputFill },
  now: { backgroundColor: colors.accentSoft },
  asks: { borderWidth: 1, borderColor: colors.warn },
  word: { fontWeight: '600' },
}));
