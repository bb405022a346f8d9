// The models that can be chosen, in the order in which they are listed: by provider, and those of a folded provider left out.
import { isSameModel } from '../../../shared/agent-contract/home-defaults';
import type { MobileModelInfo, ModelSelection } from '../../../shared/agent-contract/mobile-sync/catalog';
import type { AgentCatalog } from '../../features/control-plane/core/state';
import { modelTexts as texts } from './texts';

export interface ProviderLine {
  readonly kind: 'provider';
  readonly key: string;
  readonly id: string;
  readonly name: string;
  readonly count: number;
  readonly isOpen: boolean;
}
interface ModelLine {
  readonly kind: 'model';
  readonly key: string;
  readonly model: MobileModelInfo;
}

export interface ModelQuery {
  readonly search: string;
  readonly chosen: ModelSelection | null;
  /** What the user has folded or opened; the others follow the search and the chosen model. */
  readonly opened: ReadonlyMap<string, boolean>;
  /** Whose models are shown; without one everybody's. */
  readonly providerFilter?: string | undefined;
}

/** The maker's own models stand first. */
const OWN_PROVIDER = 'dedide';

/** Those of providers that can be used now. */
export function usableModels({ models, providers }: AgentCatalog): readonly MobileModelInfo[] {
  const connected = new Set(providers.filter((provider) => provider.connected).map(({ id }) => id));
  return models.filter(({ providerId }) => connected.has(providerId));
}

export function modelLines(
  catalog: AgentCatalog,
  { search, chosen, opened, providerFilter }: ModelQuery,
): readonly (ProviderLine | ModelLine)[] {
  const wanted = search.trim().toLowerCase();
  const groups = new Map<string, MobileModelInfo[]>();
  for (const model of usableModels(catalog)) {
    if (providerFilter !== undefined && model.providerId !== providerFilter) continue;
    if (wanted !== '' && !model.label.toLowerCase().includes(wanted) && !model.modelId.toLowerCase().includes(wanted)) continue;
    const group = groups.get(model.providerId);
    if (group === undefined) groups.set(model.providerId, [model]);
    else group.push(model);
  }
  const providers = [...catalog.providers].sort((a, b) => Number(b.id === OWN_PROVIDER) - Number(a.id === OWN_PROVIDER));
  return providers.flatMap(({ id, name }) => {
    const models = groups.get(id);
    if (models === undefined) return [];
    groups.delete(id);
    const isOpen = opened.get(id) ?? (wanted !== '' || providerFilter !== undefined || models.some((model) => isSameModel(model, chosen)));
    const head: ProviderLine = { kind: 'provider', key: `provider ${id}`, id, name, count: models.length, isOpen };
    const rows = models.map((model): ModelLine => ({ kind: 'model', key: `${id}/${model.modelId}`, model }));
    return isOpen ? [head, ...rows] : [head];
  });
}

const sizeOf = (tokens: number) => (tokens >= 1_000_000 ? `${tokens / 1_000_000}M` : `${Math.round(tokens / 1000)}k`);

interface ModelAbilities {
  readonly tags: readonly string[];
  /** How much it can keep in mind, and the same in words. */
  readonly context: string;
  readonly spoken: string;
}

export const formatSpeedBadge = (tokensPerMinute: number): string => (tokensPerMinute / 100).toFixed(1);

/** `tokensPerMinute`: how fast it writes, when that has been measured. */
export function abilitiesOf(
  { capabilities, capabilitySource, thinkingUnverified, maxContextWindow }: MobileModelInfo,
  tokensPerMinute?: number,
): ModelAbilities {
  const { vision, reasoningLevels, contextLimit } = capabilities;
  const isSure = capabilitySource !== 'unknown';
  const largest = maxContextWindow !== undefined && maxContextWindow > contextLimit ? texts.largest(sizeOf(maxContextWindow)) : '';
  return {
    tags: [
      ...(isSure && vision ? [texts.vision] : []),
      ...(tokensPerMinute === undefined ? [] : [formatSpeedBadge(tokensPerMinute)]),
      ...(isSure && thinkingUnverified !== true && reasoningLevels.length > 0 ? [texts.thinks] : []),
    ],
    context: isSure ? sizeOf(contextLimit) + largest : texts.unsure,
    spoken: isSure ? texts.declared(contextLimit, maxContextWindow ?? null) : texts.unsure,
  };
}
