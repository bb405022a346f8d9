import { useState } from 'react';
import { tellFailure } from '../../status/tell-failure';
import { rowTexts as texts } from '../texts';

export type StopSubagent = (subagentId: string) => Promise<unknown>;

/** One stop at a time, and the helper that it is for. That it has stopped is told by the computer. */
export function useStopping(stopSubagent: StopSubagent | undefined) {
  const [stopping, setStopping] = useState<string | null>(null);
  const stop = async (id: string) => {
    if (stopping !== null || stopSubagent === undefined) return;
    setStopping(id);
    try {
      await stopSubagent(id);
    } catch (error) {
      tellFailure(error, texts.stopFailed, texts.tryLater);
    }
    setStopping(null);
  };
  return { stopping, stop };
}
