import { View } from 'react-native';
import { makeStyles } from '../../theme/make-styles';
import { Button } from '../ui/Button';
import { Spinner } from '../ui/Spinner';
import { Text } from '../ui/Text';
import { statementTexts as texts } from './texts';

interface StatementFooterProps {
  readonly hasMore: boolean;
  readonly loading: boolean;
  readonly error: string | null;
  readonly onRetry: () => void;
}

/** What follows the last entry that was read. */
export function StatementFooter({ hasMore, loading, error, onRetry }: StatementFooterProps) {
  const styles = useStyles();
  if (loading) {
    return (
      <View style={styles.footer}>
        <Spinner />
      </View>
    );
  }
  return (
    <View style={styles.footer}>
      <Text variant="line" tone="quiet" numberOfLines={2} style={styles.text}>
        {error === null ? texts[hasMore ? 'more' : 'end'] : texts.moreFailed(error)}
      </Text>
      {error !== null && <Button kind="quiet" label={texts.retry} spoken={texts.retryMoreSpoken} onPress={onRetry} />}
    </View>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  footer: { minHeight: 64, alignItems: 'center', justifyContent: 'center', paddingVertical: spacing.lg, gap: spacing.xs },
  text: { textAlign: 'center' },
}));
