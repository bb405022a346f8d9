import { memo } from 'react';
import { View } from 'react-native';
import type { ToolGroupRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { useTheme } from '../../../theme/AppThemeProvider';
import { makeStyles } from '../../../theme/make-styles';
import { Chevron } from '../../ui/Chevron';
import { Fold } from '../../ui/Fold';
import { Pressable } from '../../ui/Pressable';
import { Mono } from '../Mono';
import { rowTexts as texts } from '../texts';
import { useUnfolding } from '../use-unfolding';
import { ChangeBadge } from './ChangeBadge';
import { GroupSummary } from './GroupSummary';
import { groupChangeTotals, groupHeaderTools, toolGroupDisplayTitle } from './tool-group';
import { useToolGroupStyle } from './use-tool-group-style';
import { WorkSteps } from './WorkSteps';

/** What the assistant did between two texts: one quiet line that opens to every step. */
export const ToolGroupRow = memo(function ToolGroupRow({ row }: { readonly row: Row }) {
  const styles = useStyles();
  const { ink } = useTheme();
  const style = useToolGroupStyle();
  const [expanded, toggle] = useUnfolding(row.id);
  const { items } = row;
  const { length } = groupHeaderTools(items);
  return (
    <View>
      <Pressable
        role="button"
        aria-label={texts.toolGroup(toolGroupDisplayTitle(items), length)}
        aria-expanded={expanded}
        onPress={toggle}
        style={styles.headline}
      >
        <Chevron open={expanded} size={14} color={ink.faint} />
        <View style={styles.gist}>
          <GroupSummary tools={items} style={style} />
          {style === 'recent' && length > 0 && <Mono>{texts.steps(length)}</Mono>}
        </View>
        <ChangeBadge totals={groupChangeTotals(items)} />
      </Pressable>
      <Fold open={expanded}>
        <WorkSteps items={items} />
      </Fold>
    </View>
  );
});

const useStyles = makeStyles(({ size, spacing, radius }) => ({
  headline: {
    minHeight: size.touchMin,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: 14,
    borderRadius: radius.md,
  },
  gist: { flex: 1, minWidth: 0, flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
}));
