import { memo } from 'react';
import type { SubagentRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { SubagentCard } from './SubagentCard';
import { useStopping, type StopSubagent } from './use-stopping';

/** A helper that can be stopped while it runs. */
export const SubagentRow = memo(function SubagentRow({ row, onStop }: { readonly row: Row; readonly onStop?: StopSubagent | undefined }) {
  const { stopping, stop } = useStopping(onStop);
  return <SubagentCard data={row} stopping={stopping !== null} onStop={onStop && (() => void stop(row.subagentId))} />;
});
