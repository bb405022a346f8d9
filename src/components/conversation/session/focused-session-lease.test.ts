import { beforeEach, expect, it } from 'vitest';
import { createStore } from 'zustand';
import { createFocusedSessionLease } from './focused-session-lease';

const config = { environment: 'test', accountBaseUrl: 'http://a', serverBaseUrl: 'http://s', deviceId: 'pc', workspacePath: '/w' };
type Config = Parameters<typeof createFocusedSessionLease>[0] extends { getState(): infer State } ? State : never;

let focused: boolean;
let store: ReturnType<typeof open>;
const open = () =>
  createStore<Pick<Config, 'accountUser' | 'runtimeConfig' | 'activeSessionId' | 'setActiveSession'>>()((set) => ({
    accountUser: { id: 'u', name: '', email: '' },
    runtimeConfig: config as unknown as Config['runtimeConfig'],
    activeSessionId: null,
    setActiveSession: async (activeSessionId) => {
      set({ activeSessionId });
    },
  }));
const lease = (sessionId: string) => createFocusedSessionLease(store, { sessionId, cacheOnly: false, isFocused: () => focused });
const active = () => store.getState().activeSessionId;
const signIn = (id: string | null) => {
  store.setState({ accountUser: id === null ? null : { id, name: '', email: '' } });
};

beforeEach(() => {
  focused = true;
  store = open();
});

it('holds its session while the page is in front, and leaves none behind', () => {
  const own = lease('a');
  expect(active()).toBe('a');
  focused = false;
  store.setState({});
  own.dispose();
  expect(active()).toBeNull();
});

it('waits for somebody to sign in, and is there again when the same one comes back', () => {
  signIn(null);
  const own = lease('a');
  expect(active()).toBeNull();
  signIn('u');
  expect(active()).toBe('a');
  signIn(null);
  store.setState({ activeSessionId: null });
  signIn('u');
  expect(active()).toBe('a');
  own.dispose();
  expect(active()).toBeNull();
});

it.each<[string, () => void, string | null]>([
  ['a later page', () => void lease('b'), 'b'],
  ['another session', () => store.setState({ activeSessionId: 'c' }), 'c'],
  [
    'another account',
    () => {
      signIn('v');
    },
    'a',
  ],
  ['another computer', () => store.setState({ runtimeConfig: { ...config, deviceId: 'mac' } as unknown as Config['runtimeConfig'] }), 'a'],
])('clears nothing once %s has taken over', (_who, takeOver, left) => {
  const own = lease('a');
  takeOver();
  own.dispose();
  expect(active()).toBe(left);
});

it('never touches anything for a session that does not exist yet, nor out of sight', () => {
  lease('__pending__').dispose();
  focused = false;
  lease('a');
  expect(active()).toBeNull();
});
