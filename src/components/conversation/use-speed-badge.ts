import { entryOf } from '../../../lib/records';
import type { ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import type { SubagentSummary } from '../../features/control-plane/sessions/model/rows/chat-row';
import { formatSpeedBadge } from '../models/model-list';
import { useModelSpeeds } from '../models/use-model-speeds';
import { useOrvoStore } from '../shell/app-core';

/** Who writes in a session. */
export interface SpeedOf {
  readonly sessionId: string;
  readonly model: ModelSelection | null;
  readonly subagents: readonly SubagentSummary[];
}

/** How fast the session's model writes; while helpers are at work, how fast all of them do together. */
export function useSpeedBadge({ sessionId, model, subagents }: SpeedOf): string | null {
  const speeds = useModelSpeeds();
  const totalOf = useOrvoStore((state) => state.getSubagentSpeedTotal);
  const running = subagents.filter(({ status }) => status === 'running').map(({ subagentId }) => subagentId);
  const helpers = totalOf(sessionId, running);
  const own = model === null ? undefined : entryOf(speeds, `${model.providerId}/${model.modelId}`)?.tpm;
  if (helpers > 0) return `Σ${formatSpeedBadge((own ?? 0) + helpers)}`;
  return own === undefined ? null : formatSpeedBadge(own);
}
