// Sound replies of mobile sync, as small or as large as a test or a benchmark wants them.

const owner = { boot: 'boot-1', scope: 'all' };
/**
 * Bootstrap reports an observed head of 42, which must not lie behind this cut's 40. Boot and
 * scope come from `owner`, so they agree with the reply around the cut.
 */
const readCut = { id: 'cut-1', ...owner, seq: 40, expiresAt: 1_800_000_000_000, coverage: ['sessions', 'activeWindow'] };
const facts = { statuses: { s1: 'busy' }, permissions: [{ id: 'p1' }], questions: [], workspace: { current: '/home/li/orvo' } };
const aux = {
  global: { contentVersion: 'aux-7', status: 'snapshot', data: facts },
  active: { sessionId: 's1', todo: { items: [] }, queue: { entries: [] } },
};
/**
 * The same object goes into each model and into the bootstrap defaults, so a caller that wants to
 * change it must copy first.
 */
const capabilities = { vision: true, reasoningLevels: ['low', 'high'], contextLimit: 200_000 };
const range = (count: number) => ({ from: 0, to: count, total: count });
/**
 * The limit stays at 1 or more even for an empty window: a count of 0 gives from 0, to 0, total 0
 * and limit 1.
 */
const window = (count: number) => ({ ...range(count), limit: Math.max(1, count), anchor: null });
const times = <T>(count: number, make: (index: number) => T) => Array.from({ length: count }, (_, index) => make(index));

export const models = (count = 2) => ({
  version: 1,
  owner,
  resource: 'models',
  contentVersion: 'models-3',
  status: 'snapshot',
  models: times(count, (index) => ({
    providerId: 'dedide',
    modelId: `model-${index}`,
    label: `Model ${index}`,
    capabilities,
    capabilitySource: 'catalog',
    cost: { input: 3, output: 15 },
  })),
});

/**
 * Used for both the provider list and the bootstrap, so the same index gives the same entry in
 * either reply.
 */
const provider = (index: number) => ({
  kind: 'builtin',
  id: `provider-${index}`,
  name: `服务商 ${index}`,
  connected: true,
  modelCount: 12,
});

export const providers = (count = 2) => ({
  version: 1,
  owner,
  resource: 'providers',
  contentVersion: 'providers-3',
  status: 'snapshot',
  providers: times(count, provider),
});

/**
 * Several fields must agree for this to stay sound. `contentHead.models` equals
 * `defaults.catalogVersion`, and `observedHead` and `active` take their boot from `owner`. Tracked
 * sessions are numbered from `s0`, so the active `s1` is among them only when `tracked` is at
 * least 2.
 */
export const bootstrap = ({ providers = 2, tracked = 2 } = {}) => ({
  version: 1,
  owner,
  workHistoryProfile: 'mobile-work-batch-v1',
  contentHead: {
    models: 'models-3',
    providers: 'providers-3',
    defaults: 'd1',
    sessions: 'l1',
    pending: 'q1',
    aux: 'a1',
    globalAux: 'aux-7',
  },
  defaults: {
    status: 'ready',
    selection: { providerId: 'dedide', modelId: 'model-0' },
    label: 'Model 0',
    capabilities,
    thinkingLevel: 'high',
    catalogVersion: 'models-3',
  },
  providers: times(providers, provider),
  sync: {
    readCut,
    observedHead: { boot: owner.boot, seq: 42 },
    tracked: times(tracked, (index) => ({ sessionId: `s${index}`, exists: true, sessionHead: 12, changedAfterCursor: index % 2 === 0 })),
    active: {
      sessionId: 's1',
      contentVersion: 'm-9',
      boot: owner.boot,
      epoch: 'epoch-1',
      revision: 9,
      window: window(50),
      tail: { contentVersion: 'm-8', window: window(20) },
    },
  },
  capabilities: { conditionalReads: true, listChanges: true, viewChanges: true, thinEvents: false },
});

/**
 * The version ends in 5 because the two diffs below name version 4 of the same resource as their
 * base.
 */
const envelope = (resource: string) => ({ version: 1, owner, resource, contentVersion: `${resource}-5`, cut: readCut, aux });

const session = (index: number) => ({
  id: `s${index}`,
  title: `整理发票 ${index}`,
  workspace: '/home/li/orvo',
  status: index === 0 ? 'busy' : 'idle',
  thinkingLevel: 'medium',
  model: { providerId: 'dedide', modelId: 'model-0' },
  messageCount: 12,
  createdAt: 1_800_000_000_000,
  updatedAt: 1_800_000_360_000,
  lastTerminal: { reason: 'completed', at: 1_800_000_360_000 },
});

/**
 * The window starts at 0 and its total equals its count, so the list is the whole of it, as
 * `complete` says. The id in `removed` is none of those that `session` makes.
 */
export const sessions = (count = 3) => ({
  ...envelope('sessions'),
  window: { from: 0, count, total: count },
  status: 'snapshot',
  complete: true,
  sessions: times(count, session),
  retained: [],
  removed: ['gone'],
});

export const sessionChanges = () => {
  // Turns a snapshot of two sessions into a diff: the list is renamed to `upserts`, `retained` is
  // dropped, and the rest is carried over.
  const { sessions: upserts, retained: _, ...page } = sessions(2);
  // The later keys replace the `status` and `window` spread from the snapshot. The window counts
  // three rows but only two are sent, so one of its rows is not among the upserts.
  return { ...page, status: 'diff', baseVersion: 'sessions-4', window: { from: 0, count: 3, total: 9 }, upserts };
};

/** A user's question, or an answer with two texts and three tool calls; `size` characters each. */
const message = (index: number, size: number) => ({
  id: `m${index}`,
  role: index % 2 === 0 ? 'user' : 'assistant',
  createdAt: 1_800_000_000_000 + index,
  ...(index > 0 ? { previousMessageId: `m${index - 1}` } : {}),
  model: 'model-0',
  parts: [
    ...times(2, (part) => ({ id: `m${index}.${part}`, kind: 'text', text: '会话已同步 const a = 1;\n'.repeat(size / 20) })),
    ...times(index % 2 === 0 ? 0 : 3, (call) => ({
      id: `m${index}.t${call}`,
      kind: 'tool',
      name: 'read',
      state: 'done',
      input: { path: `src/${call}.ts`, limit: 200 },
      output: 'export const answer = 42;\n'.repeat(size / 26),
    })),
  ],
});

/**
 * Carries no `items`: the snapshot below adds them, while a diff must leave them out of its view.
 * Epoch and revision match the active session in the bootstrap.
 */
const view = (count: number) => ({
  version: 1,
  kind: 'snapshot',
  boot: owner.boot,
  epoch: 'epoch-1',
  revision: 9,
  busy: true,
  turnStartedAt: 1_800_000_000_000,
  queue: [{ messageId: 'q1', text: '然后提交', timestamp: 1_800_000_000_000, queue: 'steer' }],
  receipts: { cr_1: { state: 'admitted', execution: 'confirmed', messageId: 'm0' } },
  range: range(count),
});

/**
 * The parameter order suits `map`, which passes the index second, so the third message gets
 * ordinal 2.
 */
const item = (message: object, ordinal: number) => ({ ordinal, contentVersion: 1, streaming: false, message });

export const messages = (count = 3, size = 40) => {
  // The view gets a deep clone of these messages, so both lists are equal in content but share no
  // objects, just as in a reply parsed from JSON.
  const page = times(count, (index) => message(index, size));
  return {
    ...envelope('messages'),
    sessionId: 's1',
    window: window(count),
    status: 'snapshot',
    page: { messages: page, busy: true, tools: [{ id: 't1' }], view: { ...view(count), items: structuredClone(page).map(item) } },
  };
};

/**
 * Only `m2` changed within the window of three, and the removed `m9` lies outside it. `busy` and
 * `turnStartedAt` stand both in the view and in `extras` and must say the same.
 */
export const messageChanges = () => ({
  ...envelope('messages'),
  sessionId: 's1',
  window: window(3),
  status: 'diff',
  baseVersion: 'messages-4',
  changes: {
    items: [item(message(2, 40), 2)],
    removed: ['m9'],
    view: view(3),
    extras: { busy: true, turnStartedAt: 1_800_000_000_000, usage: { input: 12 } },
  },
});
