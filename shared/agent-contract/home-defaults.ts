// With which model and thinking level new sessions start, and which levels a model knows.
import { tellUser } from '../../lib/coded-error';
import { fieldsOf, isRecord } from '../../lib/json';
import type { ModelSelection } from './mobile-sync/catalog';

/** From weakest to strongest. */
export const HOME_THINKING_LEVELS = ['off', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max'] as const;
export type ThinkingLevel = (typeof HOME_THINKING_LEVELS)[number];

export const isSameModel = (a: ModelSelection | null | undefined, b: ModelSelection | null | undefined): boolean =>
  a != null && b != null && a.providerId === b.providerId && a.modelId === b.modelId;

const strongest = (supported: readonly string[]): string => HOME_THINKING_LEVELS.findLast((level) => supported.includes(level)) ?? 'off';
const has = (supported: readonly string[], level: string) =>
  level === 'off' || (supported.includes(level) && HOME_THINKING_LEVELS.some((known) => known === level));

/** Without a request the strongest level that the model has. "off" can always be asked for. */
export function resolveHomeThinkingLevel(requested: string | null, supported: readonly string[]): string {
  if (requested === null) return strongest(supported);
  if (has(supported, requested)) return requested;
  throw tellUser('工作区首页默认推理档不可用，请重新选择');
}

/** A level that the new model has too survives the change. */
export const thinkingForHomeModelPick = (current: string | null, supported: readonly string[]): string =>
  current !== null && has(supported, current) ? current : strongest(supported);

type HomeDefaultModel =
  | { readonly status: 'ready'; readonly model: ModelSelection | null; readonly thinkingLevel: string | null }
  | { readonly status: 'error'; readonly code: 'defaults.invalid' | 'defaults.unresolved' };

const invalid = { status: 'error', code: 'defaults.invalid' } as const;
const textOf = (value: unknown) => (typeof value === 'string' && value.trim() !== '' ? value.trim() : null);
// Blanks and control characters are part of no name.
const isCleanName = (name: string) => /^[^\0- \x7f]+$/.test(name);

/** Finds the model that a computer's settings name as "provider/model", or by the model's name alone. */
export function resolveHomeDefaultModel(settings: unknown, models: readonly ModelSelection[]): HomeDefaultModel {
  if (!isRecord(settings) || (settings['dedide'] !== undefined && !isRecord(settings['dedide']))) return invalid;
  const { defaultModel, defaultThinkingLevel } = fieldsOf(settings['dedide']);
  const thinkingLevel = textOf(defaultThinkingLevel);
  const name = textOf(defaultModel);
  if (name === null)
    return defaultModel == null || typeof defaultModel === 'string' ? { status: 'ready', model: null, thinkingLevel } : invalid;
  const slash = name.indexOf('/');
  if (!isCleanName(name) || slash === 0 || slash === name.length - 1) return invalid;

  const ready = ({ providerId, modelId }: ModelSelection) => ({ status: 'ready', model: { providerId, modelId }, thinkingLevel }) as const;
  const named = models.filter(({ providerId, modelId }) => providerId.trim() !== '' && modelId.trim() !== '');
  const exact = named.find(({ providerId, modelId }) => providerId === name.slice(0, slash) && modelId === name.slice(slash + 1));
  if (slash > 0 && exact !== undefined) return ready(exact);
  const byProvider = new Map(named.filter(({ modelId }) => modelId === name).map((model) => [model.providerId, model]));
  const [only, another] = byProvider.values();
  const found = byProvider.get('dedide') ?? (another === undefined ? only : undefined);
  return found === undefined ? { status: 'error', code: 'defaults.unresolved' } : ready(found);
}
