import { memo } from 'react';
import { View } from 'react-native';
import { statementFlow, ucrToCredits } from '../../features/control-plane/clients/model/credits';
import { makeStyles } from '../../theme/make-styles';
import { Text } from '../ui/Text';
import { formatCredits, formatStatementAmount, formatStatementTime, sceneLabel, type StatementEntry } from './statement-view';
import { statementTexts as texts } from './texts';

/** One movement of credits. */
export const StatementRow = memo(function StatementRow({ entry, now }: { readonly entry: StatementEntry; readonly now: Date }) {
  const styles = useStyles();
  const { scene, occurredAt, amount, balanceAfter, reason, app } = entry;
  return (
    <View accessible style={styles.row}>
      <View style={styles.words}>
        <View style={styles.line}>
          <Text variant="reading" numberOfLines={1} style={styles.shrinks}>
            {sceneLabel(scene)}
          </Text>
          <Text variant="line" tone="faint">
            {formatStatementTime(occurredAt, now)}
          </Text>
        </View>
        <Text variant="line" tone="quiet" numberOfLines={2}>
          {(reason || texts.nothing) + (app === '' ? '' : texts.app(app))}
        </Text>
      </View>
      <View style={styles.numbers}>
        <Text variant="reading" selectable tone={statementFlow(amount) === 'received' ? 'ok' : 'plain'} style={styles.amount}>
          {formatStatementAmount(amount)}
        </Text>
        <Text variant="line" tone="quiet" style={styles.digits}>
          {texts.balance(formatCredits(ucrToCredits(balanceAfter)))}
        </Text>
      </View>
    </View>
  );
});

const useStyles = makeStyles(({ colors, spacing }) => ({
  row: {
    minHeight: 64,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingVertical: spacing.sm,
    borderBottomWidth: 1,
    borderBottomColor: colors.hairline,
  },
  words: { flex: 1, minWidth: 0, gap: spacing.xxs },
  line: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'baseline', columnGap: spacing.sm },
  shrinks: { flexShrink: 1 },
  numbers: { alignItems: 'flex-end', gap: spacing.xxs },
  amount: { fontWeight: '700', fontVariant: ['tabular-nums'] },
  digits: { fontVariant: ['tabular-nums'] },
}));
