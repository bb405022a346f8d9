import { memo } from 'react';
import { View } from 'react-native';
import type { SubagentRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { CodeText } from '../../ui/CodeText';
import { Icon } from '../../ui/Icon';
import { Pressable } from '../../ui/Pressable';
import { Text } from '../../ui/Text';
import { formatDurationMs, formatTokenCount } from '../formats';
import { Mono } from '../Mono';
import { Breathing } from '../motions';
import { rowTexts as texts } from '../texts';
import { Track } from '../Track';
import { useNow } from '../use-now';
import { subagentActivity, subagentProgress, subagentStatusTone } from './subagent';

type SubagentData = Omit<SubagentRow, 'kind' | 'id' | 'subagentId'>;

interface SubagentCardProps {
  readonly data: SubagentData;
  /** Without it there is no button to stop it. */
  readonly onStop?: (() => void) | undefined;
  readonly stopping: boolean;
}

/** A helper of the assistant: only what runs is bright. */
export const SubagentCard = memo(function SubagentCard({ data, onStop, stopping }: SubagentCardProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  const { status, nickname, identity, task, startedAt, durationMs, toolCount = 0, tokens = 0 } = data;
  const running = status === 'running';
  const now = useNow(running && startedAt !== undefined);
  const elapsed = running && startedAt !== undefined ? Math.max(0, now - startedAt) : durationMs;
  const figures = [elapsed !== undefined && formatDurationMs(elapsed), tokens !== 0 && formatTokenCount(tokens)].filter(Boolean);
  const activity = subagentActivity(data);
  return (
    <View style={styles.card}>
      <View style={styles.status}>
        {running ? (
          <Breathing style={styles.dot} />
        ) : (
          <Icon name={status === 'done' ? 'check' : 'x'} size={14} color={status === 'done' ? ink.ok : ink.danger} />
        )}
        <Text variant="caption" tone={subagentStatusTone(status)} style={styles.statusText}>
          {texts.subagent[status]}
        </Text>
        {figures.length > 0 && <Mono>{figures.join(' · ')}</Mono>}
      </View>
      <Text variant="reading" numberOfLines={1} style={styles.name}>
        {nickname}
        {identity !== undefined && identity !== '' && (
          <Text variant="reading" tone="quiet" style={styles.identity}>{` · ${identity}`}</Text>
        )}
      </Text>
      {task !== '' && task !== nickname && (
        <Text variant="line" tone="quiet" numberOfLines={2}>
          {task}
        </Text>
      )}
      <View style={styles.progress}>
        <Track part={running ? subagentProgress(toolCount) : 0} pale={!running} style={styles.track} />
        <Mono tiny>{String(toolCount)}</Mono>
      </View>
      <View style={[styles.activity, running && onStop !== undefined && styles.stoppable]}>
        <CodeText variant="line" tone={activity.live ? 'plain' : 'faint'} numberOfLines={1} style={styles.activityText}>
          {activity.text}
        </CodeText>
        {running && onStop !== undefined && (
          <Pressable
            role="button"
            aria-label={texts.stopSubagent}
            disabled={stopping}
            onPress={onStop}
            style={[styles.stop, stopping && styles.stopping]}
          >
            <View style={styles.square} />
          </Pressable>
        )}
      </View>
    </View>
  );
});

const useStyles = makeStyles(({ colors, radius, size, spacing }) => ({
  card: { gap: 5, paddingVertical: spacing.md, paddingHorizontal: 14, borderRadius: radius.lg, backgroundColor: colors.bgPanel },
  status: { flexDirection: 'row', alignItems: 'center', gap: 7 },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colors.accent },
  statusText: { flex: 1, fontWeight: '600' },
  name: { fontWeight: '700' },
  identity: { fontWeight: '400' },
  progress: { flexDirection: 'row', alignItems: 'center', gap: 10 },
  track: { flex: 1 },
  activity: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  stoppable: { minHeight: 30 },
  activityText: { flex: 1, minWidth: 0 },
  stop: {
    width: size.touchMin,
    height: size.touchMin,
    marginVertical: -7,
    marginRight: -13,
    alignItems: 'center',
    justifyContent: 'center',
  },
  stopping: { opacity: 0.4 },
  square: { width: 12, height: 12, borderRadius: 3, backgroundColor: colors.danger },
}));
