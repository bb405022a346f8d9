// The models that an engine can use, where they come from, and the settings that go with them.
import { wait, type Clock } from '../../lib/clock';
import { HOME_THINKING_LEVELS as levels } from '../../shared/agent-contract/home-defaults';
import type { MobileDefaults, MobileModelInfo, MobileProviderSummary } from '../../shared/agent-contract/mobile-sync/catalog';
import { json, Refusal } from '../wire/reply';
import type { Handler } from '../wire/routes';
import { createCredentials } from './credentials';
import type { EngineEvent } from './event-log';

/**
 * Cost is left out: entries that have one add it themselves, and models added later go without.
 */
const model = (
  providerId: string,
  modelId: string,
  label: string,
  contextLimit: number,
  reasoningLevels: readonly string[],
  vision = true,
) => ({
  providerId,
  modelId,
  label,
  capabilities: { vision, reasoningLevels, contextLimit },
  capabilitySource: 'native-definition' as const,
});

/**
 * Starting values that each catalog shares. They are replaced by new arrays and not changed in
 * place, so one catalog can't alter another's.
 */
const firstModels: readonly MobileModelInfo[] = [
  { ...model('dedide', 'tidewater-3', 'Tidewater 3', 400_000, levels), cost: { input: 2.4, output: 12 } },
  { ...model('dedide', 'tidewater-3-swift', 'Tidewater 3 Swift', 400_000, levels.slice(0, 5)), cost: { input: 0.4, output: 2 } },
  { ...model('hanhai', 'hanhai-max', '瀚海 Max', 256_000, ['off', 'low', 'high', 'max']), cost: { input: 1.1, output: 6 } },
  { ...model('hanhai', 'hanhai-lite', '瀚海 Lite', 128_000, ['off'], false), cost: { input: 0.1, output: 0.4 } },
  model('desk-local', 'pebble-8b', 'Pebble 8B（本机）', 32_000, [], false),
];

/**
 * The count of models is worked out at each reading, so it isn't stored here. baseUrl is for the
 * catalog alone and is taken out before a provider is sent.
 */
interface Provider extends Omit<MobileProviderSummary, 'modelCount'> {
  readonly baseUrl?: string;
}

const firstProviders: readonly Provider[] = [
  { kind: 'dedide', id: 'dedide', name: 'Orvo 云模型', connected: true, authType: 'account' },
  {
    kind: 'builtin',
    id: 'hanhai',
    name: '瀚海',
    connected: true,
    authType: 'oauth',
    auth: { oauthSupported: true, apiKeySupported: true, apiKeyConfigured: true },
  },
  { kind: 'builtin', id: 'borealis', name: 'Borealis', connected: false, authType: 'apikey' },
  { kind: 'local', id: 'desk-local', name: '本机模型', connected: true },
];

/** What lies under some addresses of providers that a user adds: nothing, or something slow. */
const UNREACHABLE = /unreachable/;
const SLOW = /slow/;
const SLOW_MS = 7000;

interface CatalogOptions {
  readonly clock: Clock;
  readonly now: () => number;
  readonly makeId: (prefix: string) => string;
  readonly emit: (event: EngineEvent) => void;
}

/**
 * Models, providers and settings are replaced as a whole on each change, and the readers below
 * look at the current values when called. Whoever changes one must call changed afterwards, or
 * listeners won't hear of it.
 */
export function createCatalog({ clock, now, makeId, emit }: CatalogOptions) {
  let models = firstModels;
  let providers = firstProviders;
  let settings: Readonly<Record<string, unknown>> = {
    display: { toolGroupStyle: 'count' },
    dedide: { defaultModel: 'dedide/tidewater-3', defaultThinkingLevel: 'high' },
  };
  // Holds the models that were deselected, as provider/model. Because it lists exceptions, a newly
  // added model is offered without further steps.
  const hidden = new Set<string>();

  // The event carries just the key, not the new values, so a listener has to read them again.
  const changed = (key: 'models' | 'providers' | 'settings') => {
    emit({ type: 'config.updated', data: { key } });
  };
  const credentials = createCredentials({
    now,
    // Accounts and keys have no key of their own in the event: a change to them is announced as
    // one of the providers.
    changed() {
      changed('providers');
    },
  });
  const offered = () => models.filter(({ providerId, modelId }) => !hidden.has(`${providerId}/${modelId}`));
  // Counts offered models, so a provider whose models are all hidden stays in the list with 0.
  const summaries = (): readonly MobileProviderSummary[] =>
    providers.map(({ baseUrl: _baseUrl, ...provider }) => ({
      ...provider,
      modelCount: offered().filter(({ providerId }) => providerId === provider.id).length,
    }));
  const defaults = (): MobileDefaults => {
    // Settings hold whatever was last put there, so the shape is assumed here and each field may
    // be missing.
    const chosen = settings['dedide'] as { readonly defaultModel?: string; readonly defaultThinkingLevel?: string } | undefined;
    const thinkingLevel = chosen?.defaultThinkingLevel ?? null;
    // The default is sought among offered models. If dedide/tidewater-3 is hidden, the answer is
    // unset with no selection but still thinkingLevel 'high'; the setting stays, so showing the
    // model again brings the default back.
    const found = offered().find(({ providerId, modelId }) => `${providerId}/${modelId}` === chosen?.defaultModel);
    if (found === undefined) return { status: 'unset', selection: null, thinkingLevel };
    const { providerId, modelId, label, capabilities } = found;
    // Whoever sends it adds the version of the models that it belongs to.
    return { status: 'ready', selection: { providerId, modelId }, label, capabilities, thinkingLevel, catalogVersion: '' };
  };
  // Unlike offered, this lists hidden models too, with selected false, so that they can be chosen
  // again.
  const selection = (id: string) => ({
    models: models
      .filter(({ providerId }) => providerId === id)
      .map(({ modelId, label }) => ({ id: modelId, label, selected: !hidden.has(`${id}/${modelId}`) })),
  });
  const ok = () => json({ ok: true });

  const routes: Readonly<Record<string, Handler>> = {
    'GET /agent/models': () => json({ models: offered() }),
    'GET /agent/providers': () => json({ providers: summaries() }),
    'GET /agent/settings': () => json(settings),
    'PUT /agent/settings': ({ input }) => {
      // Merges the top level only: a new dedide object replaces the old one entirely, while
      // display stays if the input doesn't name it.
      settings = { ...settings, ...input };
      changed('settings');
      return json(settings);
    },
    'PUT /agent/settings/display-style': ({ input }) => {
      settings = { ...settings, display: { toolGroupStyle: input['style'] } };
      changed('settings');
      return ok();
    },
    'POST /agent/providers/custom': async (call) => {
      const id = makeId('custom');
      const name = call.text('name');
      const baseUrl = call.text('baseUrl');
      // Refused before anything is stored, so neither a provider nor its models remain from a
      // failed attempt.
      if (UNREACHABLE.test(baseUrl))
        throw new Refusal(json({ error: { code: 'provider_unreachable', message: '电脑连不上这个地址' } }, 400));
      // Other calls may run during this wait. The lists are read after it, so what those calls
      // added is kept.
      if (SLOW.test(baseUrl)) await wait(clock, SLOW_MS);
      providers = [...providers, { kind: 'custom', id, name, connected: true, authType: 'apikey', baseUrl }];
      // Three models that differ in reasoning levels, context and vision; Mini is the one without
      // vision.
      models = [
        ...models,
        model(id, 'general', `${name} General`, 128_000, ['off', 'high']),
        model(id, 'mini', `${name} Mini`, 64_000, ['off'], false),
        model(id, 'vision-preview-long-context', `${name} Vision`, 256_000, ['off', 'high']),
      ];
      changed('providers');
      changed('models');
      return json({ id });
    },
    'POST /agent/providers/:id/models-refresh': ({ params: { id = '' } }) => {
      // The new model is numbered after those the provider has, hidden ones included: a custom
      // provider with its first three gets new-4, then new-5.
      const known = models.filter(({ providerId }) => providerId === id).length;
      models = [...models, model(id, `new-${known + 1}`, `New ${known + 1}`, 128_000, ['off', 'high'])];
      changed('models');
      return ok();
    },
    'POST /agent/providers/:id/disconnect': ({ params }) => {
      // Providers of other kinds stay in the list even when their id is given; the events below go
      // out all the same.
      providers = providers.filter(({ id, kind }) => id !== params['id'] || kind !== 'custom');
      // Runs after the providers are filtered, since it keeps the models whose provider is still
      // there.
      models = models.filter(({ providerId }) => providers.some(({ id }) => id === providerId));
      changed('providers');
      changed('models');
      return ok();
    },
    'GET /agent/providers/:id/model-selection': ({ params: { id = '' } }) => json(selection(id)),
    'PUT /agent/providers/:id/model-selection': ({ params: { id = '' }, input, text }) => {
      const name = `${id}/${text('modelId')}`;
      // Anything but true hides the model, a missing value too. Setting the same state twice does
      // no harm, because hidden is a set.
      if (input['selected'] === true) hidden.delete(name);
      else hidden.add(name);
      changed('models');
      return json(selection(id));
    },
    ...credentials.routes,
  };

  // models, providers and defaults are functions and must be called anew after a change; an array
  // obtained earlier stays as it was.
  return {
    models: offered,
    providers: summaries,
    defaults,
    /** A provider that resells all others. */
    crowd(count: number) {
      // They are placed under desk-local, so its count grows while the list of providers stays the
      // same. A count of 3 gives resold-0 to resold-2.
      const many = Array.from({ length: count }, (_, place) => model('desk-local', `resold-${place}`, `Resold ${place}`, 128_000, ['off']));
      models = [...models, ...many];
      changed('models');
    },
    routes,
  };
}
