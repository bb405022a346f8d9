import { describe, expect, it } from 'vitest';
import { createStateTransition, defineDomain } from './transition';
import type { Command, LayerChange, TransitionContext, TransitionOptions } from './transition';

interface Fields {
  readonly user: string | null;
  readonly list: readonly string[];
  readonly 'config.computer': string;
}
interface State {
  readonly user: string | null;
  readonly list: readonly string[];
  readonly config: { readonly computer: string; readonly address?: string };
}

/** The list is planned first, but belongs to the computer, which is planned last. */
const list = defineDomain<Fields, 'computer', string, readonly LayerChange[]>()({
  name: 'list',
  fields: ['list'],
  resets: ['computer'],
  plan: ({ own, intent, resets }) => {
    const kept = resets.length > 0 ? [] : own.list;
    return { patch: { list: intent === undefined ? kept : [...kept, intent] }, local: resets };
  },
});
const user = defineDomain<Fields, 'computer', string | null>()({
  name: 'user',
  fields: ['user'],
  plan: ({ intent }) => ({ patch: intent === undefined ? {} : { user: intent } }),
});
const computer = defineDomain<Fields, 'computer', string>()({
  name: 'computer',
  fields: ['config.computer'],
  reads: ['user'],
  plan: ({ reads, intent }) => ({ patch: { 'config.computer': `${reads.user}/${intent}` } }),
});

type Context = TransitionContext<State, 'computer'>;

function createStore(overrides: Partial<TransitionOptions<State, 'computer'>> = {}) {
  const log: string[] = [];
  const store = {
    state: { user: 'ann', list: ['old'], config: { computer: 'a' } } as State,
    alive: true,
    context: undefined as Context | undefined,
  };
  const engine = createStateTransition<State, 'computer'>({
    domains: [list, user, computer].map(({ registration }) => registration),
    expectedFields: ['user', 'list', 'config.computer'],
    identities: [{ layer: 'computer', of: ({ config }) => config.computer }],
    read: () => store.state,
    set(state) {
      log.push('set');
      store.state = state;
    },
    current: () => store.alive,
    validate: ({ after }) => (after.list.includes('forbidden') ? 'list_forbidden' : null),
    fenceAndCapture(_, captures) {
      log.push('fence');
      const first = () => log.push('release 1');
      captures.add(() => log.push('release unranked'));
      captures.add(() => log.push('release 2'), 2);
      captures.add(first, 1);
      captures.add(first, 3);
    },
    applyLocal(context) {
      log.push('local');
      store.context = context;
    },
    onCommitFault(error) {
      log.push(`fault ${String(error)}`);
      store.alive = false;
      return () => log.push('fault ends');
    },
    onError: (error, phase) => log.push(`${phase} ${String(error)}`),
    ...overrides,
  });
  return { store, log, engine };
}

const releases = ['release 1', 'release 2', 'release unranked'];
const fail = (): never => {
  throw new Error('broken');
};

describe('a transition', () => {
  it('resets a domain by a layer that a later domain changes, and plans its command on what is left', async () => {
    const { store, engine } = createStore();
    const done = engine.submit(list.command('new'), user.command('bob'), computer.command('b'));
    // All of it happens within the call.
    expect(store.state).toEqual({ user: 'bob', list: ['new'], config: { computer: 'bob/b' } });
    const change = [{ layer: 'computer', previous: 'a', next: 'bob/b' }];
    expect(store.context).toMatchObject({ identities: change, local: new Map([['list', change]]) });
    expect(await done).toEqual({ status: 'committed' });
  });

  it('commits what its hooks, releases and listeners submit one by one, in order', async () => {
    const nested: Promise<unknown>[] = [];
    const { store, log, engine } = createStore({
      applyLocal({ commands }) {
        log.push(`local ${String(commands[0]?.intent)}`);
        if (commands[0]?.intent === 'one') for (const intent of ['two', 'three']) nested.push(engine.submit(list.command(intent)));
      },
    });
    const steps = (intent: string) => ['fence', 'set', `local ${intent}`, ...releases];
    await engine.submit(list.command('one'));
    expect(await Promise.all(nested)).toHaveLength(2);
    expect(log).toEqual([...steps('one'), ...steps('two'), ...steps('three')]);
    expect(store.state.list).toEqual(['old', 'one', 'two', 'three']);
  });

  it('writes nothing when it is stale, invalid or changes nothing', async () => {
    const { store, log, engine } = createStore();
    const before = store.state;
    expect(
      await engine.submit(
        user.command('bob'),
        list.command('x', () => false),
      ),
    ).toEqual({ status: 'stale' });
    expect(await engine.submit(list.command('forbidden'))).toEqual({ status: 'invalid', reason: 'list_forbidden' });
    expect(log).toEqual([]);
    expect(await engine.submit(user.command('ann'))).toEqual({ status: 'committed' });
    expect(log).toEqual(['fence', 'local', ...releases]);
    store.alive = false;
    expect(await engine.submit(user.command('bob'))).toEqual({ status: 'stale' });
    expect(store.state).toBe(before);
  });

  const faulted = ['fault Error: broken', ...releases, 'fault ends'];
  it.each<[string, Partial<TransitionOptions<State, 'computer'>>, readonly string[]]>([
    ['validate', { validate: fail }, []],
    ['set', { set: fail }, ['fence', ...faulted]],
    ['applyLocal', { applyLocal: fail }, ['fence', 'set', ...faulted]],
  ])('lets go of everything when %s fails', async (_, broken, expected) => {
    const { log, engine } = createStore(broken);
    await expect(engine.submit(list.command('new'))).rejects.toThrow('broken');
    expect(log).toEqual(expected);
  });

  it('releases what was fenced before a fence failed, and reports releases that fail', async () => {
    const { store, log, engine } = createStore({
      fenceAndCapture(_, captures) {
        captures.add(fail, 2);
        captures.add(() => Promise.reject(new Error('late')), 1);
        fail();
      },
    });
    await expect(engine.submit(list.command('new'))).rejects.toThrow('broken');
    await Promise.resolve();
    expect([store.state.list, log]).toEqual([['old'], ['release Error: broken', 'release Error: late']]);
  });

  it('refuses a field without an owner or with two, and commands that no domain takes alone', async () => {
    const wrong = (domains: TransitionOptions<State, 'computer'>['domains']) => () => createStore({ domains });
    expect(wrong([list.registration, user.registration])).toThrow('transition_field_owner:config.computer');
    expect(wrong([list, user, computer, user].map(({ registration }) => registration))).toThrow('transition_field_owner:user');
    const unknown: Command = { domain: 'nobody', intent: null };
    for (const commands of [[unknown], [user.command('a'), user.command('b')]])
      await expect(createStore().engine.submit(...commands)).rejects.toThrow('transition_commands_invalid');
  });
});
