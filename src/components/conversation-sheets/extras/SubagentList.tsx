import { useState } from 'react';
import { View } from 'react-native';
import { isAbort } from '../../../../lib/coded-error';
import { failureDialog } from '../../../features/control-plane/core/failure-text';
import type { SessionExtras, SubagentSummary } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { showDialog } from '../../../platform/dialog';
import { makeStyles } from '../../../theme/make-styles';
import { rowTexts } from '../../conversation-rows/texts';
import { SubagentCard } from '../../conversation-rows/tools/SubagentCard';
import type { StopSubagent } from '../../conversation-rows/tools/SubagentRow';
import { NothingHere } from './ExtrasLine';
import { extrasTexts as texts } from './texts';

interface SubagentListProps {
  readonly extras: SessionExtras;
  readonly onStop: StopSubagent | undefined;
}

const statuses = ['running', 'error', 'aborted'] as const;

/** A helper as its card shows it. What it keeps in mind counts before all that it has written. */
const cardOf = ({ status, task = '', tokens, contextTokens = tokens, ...known }: SubagentSummary) => ({
  ...known,
  task,
  status: statuses.find((one) => one === status) ?? ('done' as const),
  tokens: contextTokens,
});

/** One stop at a time. That a helper has stopped is told by the computer. */
export function SubagentList({ extras: { subagents }, onStop }: SubagentListProps) {
  const styles = useStyles();
  const [stopping, setStopping] = useState<string | null>(null);
  const stop = async (id: string) => {
    if (stopping !== null || onStop === undefined) return;
    setStopping(id);
    try {
      await onStop(id);
    } catch (error) {
      if (!isAbort(error)) showDialog(failureDialog(error, rowTexts.stopFailed, rowTexts.tryLater));
    }
    setStopping(null);
  };
  if (subagents.length === 0) return <NothingHere>{texts.noSubagents}</NothingHere>;
  return (
    <View style={styles.cards}>
      {subagents.map((subagent) => (
        <SubagentCard
          key={subagent.subagentId}
          data={cardOf(subagent)}
          stopping={stopping === subagent.subagentId}
          onStop={onStop && (() => void stop(subagent.subagentId))}
        />
      ))}
    </View>
  );
}

// Its cards have the texts on the title's edge.
const useStyles = makeStyles(({ spacing }) => ({ cards: { gap: spacing.sm, marginHorizontal: -spacing.sm } }));
