import { View } from 'react-native';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Card } from '../ui/rows/Card';
import { Text } from '../ui/Text';
import { SceneChips } from './SceneChips';
import {
  collectScenes,
  formatCredits,
  formatStatementAmount,
  monthLabel,
  sceneLabel,
  summarizeMonth,
  type MergedStatement,
} from './statement-view';
import { statementTexts as texts } from './texts';

interface StatementHeaderProps {
  readonly read: MergedStatement;
  readonly month: string;
  readonly scene: string | null;
  /** No entry is left of the choice. */
  readonly isEmpty: boolean;
  readonly error: string | null;
  readonly onScene: (scene: string | null) => void;
}

/** The month, and the choice of what to see below it. */
export function StatementHeader({ read, month, scene, isEmpty, error, onScene }: StatementHeaderProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  const scenes = collectScenes(read.items);
  return (
    <View style={styles.header}>
      <MonthCard read={read} month={month} />
      {/* A choice outlives its entries, and needs the way back to all of them. */}
      {(scenes.length > 0 || scene !== null) && <SceneChips scenes={scenes} chosen={scene} onChoose={onScene} />}
      {error !== null && (
        <View role="alert" aria-live="assertive" style={styles.error}>
          <Icon name="alert-circle" size={16} color={ink.danger} />
          <Text variant="line" tone="danger" numberOfLines={2} style={styles.grows}>
            {error}
          </Text>
        </View>
      )}
      {isEmpty && (
        <Text tone="quiet" style={styles.empty}>
          {scene === null ? texts.empty : texts.emptyScene(sceneLabel(scene))}
        </Text>
      )}
    </View>
  );
}

function MonthCard({ read, month }: Pick<StatementHeaderProps, 'read' | 'month'>) {
  const styles = useStyles();
  const { spent, received, byScene } = summarizeMonth(read.items, month);
  return (
    <Card label={texts.summary} style={styles.card}>
      <View style={[styles.line, styles.wraps]}>
        <Text variant="label" style={styles.month}>
          {texts.month(monthLabel(month))}
        </Text>
        {read.hasMore && (
          <Text variant="caption" tone="faint">
            {texts.partial}
          </Text>
        )}
      </View>
      <View style={styles.line}>
        <Total label={texts.spent} credits={spent} />
        <Total label={texts.received} credits={received} isReceived />
      </View>
      <View style={styles.scenes}>
        {byScene.map(({ key, label, count, net }) => (
          <View key={key} accessible style={styles.line}>
            <Text variant="line">{label}</Text>
            <Text variant="line" tone="faint" style={styles.grows}>
              {texts.count(count)}
            </Text>
            <Text variant="line" tone={net < 0 ? 'ok' : 'quiet'} style={styles.digits}>
              {formatStatementAmount(net)}
            </Text>
          </View>
        ))}
        {byScene.length === 0 && (
          <Text variant="line" tone="quiet">
            {texts.emptyMonth}
          </Text>
        )}
      </View>
    </Card>
  );
}

function Total({
  label,
  credits,
  isReceived = false,
}: {
  readonly label: string;
  readonly credits: number;
  readonly isReceived?: boolean;
}) {
  const styles = useStyles();
  return (
    <View accessible style={styles.grows}>
      <Text variant="caption" tone="quiet">
        {label}
      </Text>
      <Text variant="heading" tone={isReceived ? 'ok' : 'plain'} style={styles.digits}>
        {formatCredits(credits)}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, radius }) => ({
  header: { gap: spacing.lg, paddingTop: spacing.sm, paddingBottom: spacing.sm },
  card: { gap: spacing.md },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  wraps: { flexWrap: 'wrap' },
  month: { flexGrow: 1 },
  scenes: { gap: spacing.sm, paddingTop: spacing.md, borderTopWidth: 1, borderTopColor: colors.hairline },
  grows: { flex: 1 },
  digits: { fontVariant: ['tabular-nums'] },
  error: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    padding: spacing.md,
    borderRadius: radius.sm,
    backgroundColor: colors.dangerSoft,
  },
  empty: { textAlign: 'center', paddingVertical: spacing.xl },
}));
