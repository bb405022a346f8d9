// Which thinking levels the model of a session has, as far as that is sure.
import { fieldsOf, listOf } from '../../lib/json';
import { HOME_THINKING_LEVELS, isSameModel, type ThinkingLevel } from './home-defaults';
import type { MobileModelInfo, ModelSelection } from './mobile-sync/catalog';

interface ThinkingCapabilities {
  /** "native": the computer has said it of the running session; "definition": it is known of the model. */
  readonly source: 'native' | 'definition' | 'unknown';
  /** From weakest to strongest. */
  readonly levels: readonly ThinkingLevel[];
}

interface Subject {
  readonly sessionId?: string | undefined;
  readonly model?: ModelSelection | null | undefined;
  /** What the computer answers for the session, unchecked. */
  readonly runtime?: unknown;
  readonly definition?: MobileModelInfo | undefined;
}

const unknown: ThinkingCapabilities = { source: 'unknown', levels: [] };
const inOrder = (levels: readonly unknown[]) => HOME_THINKING_LEVELS.filter((level) => levels.includes(level));

export function resolveThinkingCapabilities({ sessionId, model, runtime, definition }: Subject): ThinkingCapabilities {
  if (model == null) return unknown;
  const told = fieldsOf(runtime);
  const { providerId, modelId } = fieldsOf(told['model']);
  const isOfSession = sessionId !== undefined && told['sessionId'] === sessionId && told['source'] === 'native';
  if (isOfSession && providerId === model.providerId && modelId === model.modelId) {
    const { thinkingLevels } = told;
    const levels = inOrder(listOf(thinkingLevels));
    const isClear = Array.isArray(thinkingLevels) && new Set(thinkingLevels).size === levels.length;
    return isClear ? { source: 'native', levels } : unknown;
  }
  const { capabilitySource = 'unknown', thinkingUnverified, capabilities } = definition ?? {};
  if (!isSameModel(definition, model) || capabilitySource === 'unknown' || thinkingUnverified === true) return unknown;
  return { source: 'definition', levels: inOrder(capabilities?.reasoningLevels ?? []) };
}
