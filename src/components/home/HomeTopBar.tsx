import { View } from 'react-native';
import type { VersionControlEntry } from '../../features/control-plane/core/state';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { usePageName } from '../shell/place/use-page-name';
import { TimersBell } from '../timers/TimersBell';
import { Icon } from '../ui/Icon';
import { IconButton } from '../ui/IconButton';
import { Text } from '../ui/Text';
import { MessagesBell } from './MessagesBell';
import { homeTexts as texts } from './texts';

interface HomeTopBarProps {
  readonly vcs: readonly VersionControlEntry[];
  readonly onOpenHistory: () => void;
}

/** The title keeps its place in the middle, and the line below its room, whatever is known. */
export function HomeTopBar({ vcs, onOpenHistory }: HomeTopBarProps) {
  const styles = useStyles();
  usePageName(texts.title);
  return (
    <View style={styles.head}>
      <View style={styles.bar}>
        <View style={styles.side}>
          <TimersBell />
        </View>
        <Text variant="title" role="heading" numberOfLines={1} inBar style={styles.title}>
          {texts.title}
        </Text>
        <View style={[styles.side, styles.end]}>
          <MessagesBell />
          <IconButton icon="sidebar" label={texts.openHistory} onPress={onOpenHistory} />
        </View>
      </View>
      <View style={styles.strip}>
        {vcs.map((entry) => (
          <Repository key={entry.type} entry={entry} />
        ))}
      </View>
    </View>
  );
}

const nameOf = ({ type, repoName, branch }: VersionControlEntry) =>
  type === 'git' ? `${repoName} · ${branch}` : type === 'p4' ? `p4:${branch}` : 'svn';

function Repository({ entry }: { readonly entry: VersionControlEntry }) {
  const styles = useStyles();
  const { ink } = useTheme();
  return (
    <View accessible aria-label={texts.repository(entry.type, entry.repoName, entry.branch)} style={styles.repository}>
      <Icon name="git-branch" size={13} color={ink.faint} />
      <Text variant="caption" tone="quiet" numberOfLines={1} inBar style={styles.name}>
        {nameOf(entry)}
      </Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors, spacing, size, noticeRoom }) => ({
  head: { paddingTop: noticeRoom, borderBottomWidth: 1, borderBottomColor: colors.hairline },
  bar: { minHeight: size.touchMin, flexDirection: 'row', alignItems: 'center', paddingHorizontal: 5 },
  // In a narrow window the empty side gives way, not the title.
  side: { width: 2 * size.touchMin, flexShrink: 1, flexDirection: 'row' },
  end: { flexShrink: 0, justifyContent: 'flex-end' },
  title: { flexGrow: 1, flexShrink: 0, textAlign: 'center' },
  strip: {
    minHeight: 40,
    flexDirection: 'row',
    justifyContent: 'center',
    gap: spacing.sm,
    paddingTop: spacing.xs,
    paddingHorizontal: spacing.lg,
    paddingBottom: spacing.md,
  },
  repository: {
    minHeight: 24,
    flexShrink: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    paddingHorizontal: 10,
    borderRadius: 12,
    backgroundColor: colors.inputFill,
  },
  name: { flexShrink: 1 },
}));
