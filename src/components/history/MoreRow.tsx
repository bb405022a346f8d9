import { memo } from 'react';
import { useTheme } from '../../theme/AppThemeProvider';
import { makeStyles } from '../../theme/make-styles';
import { Icon } from '../ui/Icon';
import { Text } from '../ui/Text';
import type { RowActions } from './HistoryRow';
import { RowTarget } from './RowTarget';

interface MoreRowProps {
  readonly label: string;
  readonly expanded: boolean;
  /** Whose sessions it shows; without one it shows workspaces. */
  readonly workspace?: string;
  readonly actions: RowActions;
}

/** Shows what the list leaves out, and puts it away again. */
export const MoreRow = memo(function MoreRow({ label, expanded, workspace, actions }: MoreRowProps) {
  const styles = useStyles();
  const { ink } = useTheme();
  return (
    <RowTarget
      taps={actions.taps}
      tapKey={workspace === undefined ? 'hidden-ws' : `more:${workspace}`}
      spoken={label}
      expanded={expanded}
      style={[styles.row, workspace !== undefined && styles.nested]}
      onPress={() => {
        if (workspace === undefined) actions.showEarlier();
        else actions.toggleGroupExpanded(workspace);
      }}
    >
      <Icon name={expanded ? 'chevron-up' : 'chevron-down'} size={14} color={ink.faint} />
      <Text variant="line" tone="quiet" style={styles.label}>
        {label}
      </Text>
    </RowTarget>
  );
});

const useStyles = makeStyles(({ spacing }) => ({
  row: { gap: spacing.sm },
  nested: { paddingLeft: 21 },
  label: { flexShrink: 1 },
}));
