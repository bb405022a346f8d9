import { expect, it } from 'vitest';
import type { MobileModelInfo } from '../../../shared/agent-contract/mobile-sync/catalog';
import type { AgentCatalog } from '../../features/control-plane/core/state';
import { abilitiesOf, modelLines } from './model-list';

const model = (name: string, more: Partial<MobileModelInfo> = {}): MobileModelInfo => {
  const [providerId = '', modelId = ''] = name.split('/');
  const capabilities = { vision: true, reasoningLevels: ['low'], contextLimit: 200_000 };
  return { providerId, modelId, label: modelId.toUpperCase(), capabilities, capabilitySource: 'catalog', ...more };
};
const provider = (id: string, connected = true) => ({ kind: 'builtin' as const, id, name: `of ${id}`, connected, modelCount: 2 });
const catalog: AgentCatalog = {
  version: 1,
  contentHead: { models: '1', providers: '1', defaults: '1' },
  defaults: { status: 'unset', selection: null, thinkingLevel: null },
  providers: [provider('hill'), provider('away', false), provider('dedide')],
  models: ['hill/stone', 'away/cloud', 'dedide/tide', 'hill/pebble'].map((name) => model(name)),
};
const chosen = { providerId: 'hill', modelId: 'stone' };
const shown = (search: string, opened: readonly [string, boolean][] = []) =>
  modelLines(catalog, { search, chosen, opened: new Map(opened) }).map(({ key }) => key);

it('lists the models by provider, the own ones first, and opens what holds the chosen or the wanted one', () => {
  expect(shown('')).toEqual(['provider dedide', 'provider hill', 'hill/stone', 'hill/pebble']);
  expect(shown('', [['hill', false]])).toEqual(['provider dedide', 'provider hill']);
  expect(shown(' TID ')).toEqual(['provider dedide', 'dedide/tide']);
  expect(shown('cloud')).toEqual([]);
  const ofOne = modelLines(catalog, { search: '', chosen, opened: new Map(), providerFilter: 'dedide' });
  expect(ofOne.map(({ key }) => key)).toEqual(['provider dedide', 'dedide/tide']);
});

it('says what a model can do, and nothing that is not sure', () => {
  const told = (more: Partial<MobileModelInfo>) => {
    const { tags, context } = abilitiesOf(model('hill/stone', more));
    return [...tags, context].join(' ');
  };
  expect(told({})).toBe('Vision 推理 200k');
  expect(told({ capabilitySource: 'unknown' })).toBe('能力待确认');
  expect(told({ thinkingUnverified: true, maxContextWindow: 1_048_576 })).toBe('Vision 200k / 最大 1.048576M');
  expect(told({ maxContextWindow: 200_000 })).toBe('Vision 推理 200k');
});
