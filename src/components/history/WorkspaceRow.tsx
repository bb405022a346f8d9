import { memo } from 'react';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Tag } from '../ui/Tag';
import { Text } from '../ui/Text';
import type { RowActions } from './HistoryRow';
import { RowTarget } from './RowTarget';
import { historyTexts as texts } from './texts';

interface WorkspaceRowProps {
  readonly path: string;
  readonly name: string;
  readonly count: number;
  readonly isCurrent: boolean;
  readonly pinned: boolean;
  readonly folded: boolean;
  readonly actions: RowActions;
}

export const WorkspaceRow = memo(function WorkspaceRow({ path, name, count, isCurrent, pinned, folded, actions }: WorkspaceRowProps) {
  const styles = useStyles();
  const { colors, ink } = useTheme();
  return (
    <RowTarget
      taps={actions.taps}
      tapKey={`ws:${path}`}
      spoken={texts.workspaceSpoken(name, count, isCurrent)}
      expanded={!folded}
      style={styles.row}
      onPress={() => {
        actions.toggleWorkspaceFold(path, folded);
      }}
      onLongPress={() => {
        actions.handleWorkspaceLongPress({ path, name, pinned, isCurrent });
      }}
    >
      <Icon name={folded ? 'chevron-right' : 'chevron-down'} size={14} color={ink.faint} />
      <Icon name="folder" size={16} color={isCurrent ? colors.accentBright : colors.text2} />
      <Text variant="label" numberOfLines={1} style={styles.name}>
        {name}
      </Text>
      {pinned && <Tag text={texts.pinned} />}
      {isCurrent && <Tag tone="accent" text={texts.current} />}
      <Text variant="caption" tone="faint">
        {count}
      </Text>
    </RowTarget>
  );
});

const useStyles = makeStyles(({ spacing }) => ({
  // Beside large letters the name keeps its line, and what is said of it goes below.
  row: { flexWrap: 'wrap', alignContent: 'center', columnGap: spacing.sm },
  name: { flexGrow: 1, flexShrink: 1, flexBasis: 80, minWidth: 0 },
}));
