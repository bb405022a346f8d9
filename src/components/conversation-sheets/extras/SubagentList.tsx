import { View } from 'react-native';
import type { SessionExtras, SubagentSummary } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { makeStyles } from '../../../theme/make-styles';
import { SubagentCard } from '../../conversation-rows/tools/SubagentCard';
import { useStopping, type StopSubagent } from '../../conversation-rows/tools/use-stopping';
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

export function SubagentList({ extras: { subagents }, onStop }: SubagentListProps) {
  const styles = useStyles();
  const { stopping, stop } = useStopping(onStop);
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
