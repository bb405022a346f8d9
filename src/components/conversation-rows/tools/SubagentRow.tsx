import { memo, useState } from 'react';
import { isAbort } from '../../../../lib/coded-error';
import { failureDialog } from '../../../features/control-plane/core/failure-text';
import type { SubagentRow as Row } from '../../../features/control-plane/sessions/model/rows/chat-row';
import { showDialog } from '../../../platform/dialog';
import { rowTexts as texts } from '../texts';
import { SubagentCard } from './SubagentCard';

export type StopSubagent = (subagentId: string) => Promise<unknown>;

/** A helper that can be stopped while it runs. That it has stopped is told by the computer. */
export const SubagentRow = memo(function SubagentRow({ row, onStop }: { readonly row: Row; readonly onStop?: StopSubagent | undefined }) {
  const [stopping, setStopping] = useState(false);
  const stop = async () => {
    if (stopping || onStop === undefined) return;
    setStopping(true);
    try {
      await onStop(row.subagentId);
    } catch (error) {
      if (!isAbort(error)) showDialog(failureDialog(error, texts.stopFailed, texts.tryLater));
    }
    setStopping(false);
  };
  return <SubagentCard data={row} stopping={stopping} onStop={onStop && (() => void stop())} />;
});
