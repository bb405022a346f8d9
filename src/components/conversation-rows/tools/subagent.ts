// How far a helper has come, and what it is at.
import type { SubagentRow } from '../../../features/control-plane/sessions/model/rows/chat-row';
import type { TextTone } from '../../ui/Text';
import { rowTexts as texts } from '../texts';

const tones: Readonly<Record<SubagentRow['status'], TextTone>> = { running: 'plain', done: 'ok', error: 'danger', aborted: 'danger' };

export const subagentStatusTone = (status: SubagentRow['status']): TextTone => tones[status];

/** Nobody knows how much there is to do: it comes ever closer to the end and never arrives. */
export function subagentProgress(toolCount: number): number {
  const calls = Number.isFinite(toolCount) ? Math.max(0, toolCount) : 0;
  return Math.min(0.99, calls / (calls <= 15 ? 20 : calls + 5));
}

type Activity = Pick<SubagentRow, 'status' | 'currentTool' | 'currentToolDetail' | 'lastText' | 'summary'>;

export function subagentActivity({ status, currentTool, currentToolDetail, lastText, summary }: Activity) {
  if (status !== 'running') return { text: lastText || summary || texts.subagent[status], live: false };
  return { text: currentTool ? texts.doing(currentTool, currentToolDetail) : lastText || texts.subagent.running, live: true };
}
