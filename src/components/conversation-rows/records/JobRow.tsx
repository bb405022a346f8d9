import { memo } from 'react';
import { View } from 'react-native';
import { humanizeDurationMs, noticeJobLabel } from '../../../features/control-plane/sessions/model/projection/notice-jobs';
import type { JobRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { CodeText } from '../../ui/CodeText';
import { Icon } from '../../ui/Icon';
import { Pressable } from '../../ui/Pressable';
import { Text } from '../../ui/Text';
import { Mono } from '../Mono';
import { SideBar } from '../RowPlates';
import { rowTexts as texts } from '../texts';
import { useUnfolding } from '../use-unfolding';

/** Work in the background that has ended; a tap shows what it reported. */
export const JobRow = memo(function JobRow({ row }: { readonly row: Row }) {
  const styles = useStyles();
  const { ink } = useTheme();
  const [expanded, toggle] = useUnfolding(row.id);
  const { jobs, segments } = row;
  return (
    <Pressable role="button" aria-label={texts.jobsSpoken(jobs.length)} aria-expanded={expanded} onPress={toggle}>
      <SideBar tone={ink.ok} style={styles.bar}>
        <View style={[styles.line, styles.head]}>
          <Icon name="check-circle" size={14} color={ink.ok} />
          <Text variant="label" tone="ok" style={styles.title}>
            {texts.jobsDone}
          </Text>
          <Text variant="caption" tone="faint" numberOfLines={1} style={styles.hint}>
            {texts.jobsHint(jobs.length, expanded)}
          </Text>
        </View>
        {jobs.map((job, index) => {
          const took = humanizeDurationMs(job.durationMs);
          return (
            <View key={job.jobId ?? index} style={styles.line}>
              <Icon name="check" size={14} color={ink.ok} />
              <CodeText variant="line" tone="quiet" numberOfLines={1} style={styles.fill}>
                {noticeJobLabel(job)}
              </CodeText>
              {took !== null && <Mono>{took}</Mono>}
            </View>
          );
        })}
        {expanded &&
          segments.map(({ format, text, truncated }, index) => (
            <View key={index}>
              <Text variant="caption" tone="faint" selectable style={format === 'text' && styles.mono}>
                {text}
              </Text>
              {truncated === true && (
                <Text variant="tiny" tone="faint">
                  {texts.onlyBeginning}
                </Text>
              )}
            </View>
          ))}
      </SideBar>
    </Pressable>
  );
});

const useStyles = makeStyles(({ spacing, monoFont }) => ({
  bar: { gap: 6, paddingVertical: 11 },
  line: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  head: { flexWrap: 'wrap' },
  title: { flexGrow: 1, fontWeight: '700' },
  hint: { flexShrink: 1 },
  fill: { flex: 1 },
  mono: { fontFamily: monoFont },
}));
