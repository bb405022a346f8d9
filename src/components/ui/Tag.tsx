import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Text } from './Text';

interface TagProps {
  readonly text: string;
  readonly tone?: 'quiet' | 'accent' | 'ok';
}

/** A word or number on something, beside its name. */
export function Tag({ text, tone = 'quiet' }: TagProps) {
  const styles = useStyles();
  return (
    <View style={[styles.tag, styles[tone]]}>
      <Text variant="tiny" tone={tone} style={styles.text}>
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
  text: { fontWeight: '600' },
}));
