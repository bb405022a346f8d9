import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';
import { isRecord } from '../../../../../lib/json';

/** The model and thinking level that were chosen in the composer. */
export interface DraftSelection {
  readonly model: ModelSelection | null;
  readonly thinkingLevel?: string;
}

export function isDraftSelection(value: unknown): value is DraftSelection {
  if (!isRecord(value)) return false;
  const { model, thinkingLevel } = value;
  const isNamed = isRecord(model) && [model['providerId'], model['modelId']].every((id) => typeof id === 'string' && id !== '');
  return (model === null || isNamed) && (thinkingLevel === undefined || typeof thinkingLevel === 'string');
}
