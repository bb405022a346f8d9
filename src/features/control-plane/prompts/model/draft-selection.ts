import { isRecord, type Optional } from '../../../../../lib/json';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';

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

type Choice = Optional<{ model: ModelSelection | null; thinkingLevel: string }>;

/** None is the same as none. */
export const isSameChoice = (a: Choice, b: Choice): boolean =>
  a.model?.providerId === b.model?.providerId && a.model?.modelId === b.model?.modelId && a.thinkingLevel === b.thinkingLevel;
