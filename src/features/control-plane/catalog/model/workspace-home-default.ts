// The model with which a new session of a workspace starts, as the engine keeps it.
import { UserError } from '../../../../../lib/coded-error';
import { fieldsOf, isWhole } from '../../../../../lib/json';
import type { ModelSelection } from '../../../../../shared/agent-contract/mobile-sync/catalog';

export interface WorkspaceHomeDefault {
  readonly model: ModelSelection;
  readonly thinkingLevel: string | null;
  /** Rises with every change, wherever it was made. */
  readonly revision: number;
}

export class WorkspaceHomeDefaultsError extends UserError {
  constructor(text: string) {
    super(text);
    this.name = 'WorkspaceHomeDefaultsError';
  }
}

const isId = (value: unknown): value is string => typeof value === 'string' && value.trim() !== '';

export function decodeWorkspaceHomeDefault(value: unknown): WorkspaceHomeDefault {
  const { model, thinkingLevel, revision } = fieldsOf(value);
  if ((thinkingLevel !== null && typeof thinkingLevel !== 'string') || !isWhole(revision))
    throw new WorkspaceHomeDefaultsError('工作区默认配置无法确认');
  const { providerId, modelId } = fieldsOf(model);
  if (!isId(providerId) || !isId(modelId)) throw new WorkspaceHomeDefaultsError('工作区默认模型无法确认');
  return { model: { providerId, modelId }, thinkingLevel, revision };
}
