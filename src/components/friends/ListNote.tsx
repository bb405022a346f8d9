import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Late } from '../ui/motion/Late';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { mobileFriendText } from './words';

interface ListNoteProps {
  readonly kind: 'waiting' | 'trouble' | 'nothing';
  /** Default: that it is read, or that the last result is shown. */
  readonly text?: string;
}

/** One quiet line about a list, in the place of its rows or above them. */
export function ListNote({ kind, text }: ListNoteProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  const words = (
    <Text tone="quiet" style={styles.words}>
      {text ?? mobileFriendText(kind === 'waiting' ? 'loading' : 'stale')}
    </Text>
  );
  if (kind === 'waiting') {
    return (
      <Late style={styles.line}>
        <Spinner size={16} />
        {words}
      </Late>
    );
  }
  return (
    <View {...(kind === 'trouble' && { role: 'alert', 'aria-live': 'assertive' })} style={styles.line}>
      {kind === 'trouble' && <Icon name="alert-circle" size={16} color={ink.warn} />}
      {words}
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  line: { minHeight: 32, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  words: { flexShrink: 1 },
}));
