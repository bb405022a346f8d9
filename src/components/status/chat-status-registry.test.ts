import { beforeEach, expect, it, vi } from 'vitest';
import { createChatStatusRegistry, type ChatStatusNotice, type ChatStatusRegistry, type ChatStatusSurface } from './chat-status-registry';

let registry: ChatStatusRegistry;
const told = vi.fn<() => void>();

beforeEach(() => {
  registry = createChatStatusRegistry();
  registry.bind('someone', '/');
  told.mockReset();
  registry.subscribe(told);
});

const surface = (name: string, options: Partial<ChatStatusSurface> = {}) => {
  const lease = { surface: name, active: true, epoch: registry.epoch(), ...options };
  registry.activate(lease);
  return lease;
};
const shown = () => registry.select({ epoch: registry.epoch() })?.notice.text;
const progress = (text: string): ChatStatusNotice => ({ kind: 'progress', text });

it('shows the most important notice, and among equals the one that changed last', () => {
  const [home, chat, hidden] = [surface('home'), surface('chat'), surface('archive', { active: false })];
  registry.publish(home, progress('first'));
  registry.publish(chat, progress('second'));
  registry.publish(home, progress('first'));
  expect(shown()).toBe('second');
  registry.publish(home, progress('first, changed'));
  expect(shown()).toBe('first, changed');
  registry.publish(chat, { kind: 'error', text: 'broken' });
  registry.publish(home, { kind: 'info', priority: 200, text: 'chosen by hand' });
  expect(shown()).toBe('chosen by hand');
  expect(registry.publish(hidden, { kind: 'error', text: 'beneath' })).toBe(false);
  registry.publish(home, progress('  '));
  expect(shown()).toBe('broken');
});

it('shows an error with a way on before a newer one that only tells', () => {
  const [health, composer] = [surface('health'), surface('composer')];
  const press = () => undefined;
  const told: ChatStatusNotice = { kind: 'error', text: 'not sent', actions: [{ label: 'close', onPress: press, closes: true }] };
  registry.publish(health, { kind: 'offline', text: 'offline', actions: [{ label: 'retry', onPress: press }] });
  registry.publish(composer, told);
  expect(shown()).toBe('not sent');
  registry.publish(health, { kind: 'error', text: 'reconnect', actions: [{ label: 'retry', onPress: press }] });
  registry.publish(composer, { ...told, details: 'changed' });
  expect(shown()).toBe('reconnect');
});

it('tells nobody of an equal notice, yet runs its newest action', async () => {
  const home = surface('home');
  const [old, latest] = [vi.fn<() => void>(), vi.fn<() => void>()];
  registry.publish(home, { ...progress('same'), actions: [{ label: 'go', onPress: old }] });
  const host = { epoch: registry.epoch() };
  const entry = registry.select(host);
  registry.publish(home, { ...progress('same'), actions: [{ label: 'go', onPress: latest }] });
  expect(told).toHaveBeenCalledTimes(1);
  expect(registry.select(host)).toBe(entry);
  expect(entry === null ? undefined : await registry.invoke(host, entry, 0)).toBe(true);
  expect([old, latest].map((action) => action.mock.calls.length)).toEqual([0, 1]);
});

it('drops everything when the account, the computer or the page changes, even back again', () => {
  const home = surface('home');
  registry.publish(home, progress('of A'));
  const epochs = [registry.epoch()];
  for (const owner of ['other', 'someone']) {
    registry.bind(owner, '/');
    epochs.push(registry.epoch());
  }
  expect(new Set(epochs).size).toBe(3);
  expect(shown()).toBeUndefined();
  expect(registry.publish(home, progress('too late'))).toBe(false);
  registry.activate(home);
  expect(registry.isCurrent(home)).toBe(false);
});

it('hands the notice to the modal that is deepest, then newest, and back', () => {
  const home = surface('home');
  registry.publish(home, progress('working'));
  const [first, second, inner] = [surface('host', { depth: 1 }), surface('host', { depth: 1 }), surface('host', { depth: 2 })];
  const hosts = [undefined, first, second, inner].map((lease) => ({ epoch: registry.epoch(), ...(lease === undefined ? {} : { lease }) }));
  const showing = () => hosts.findIndex((host) => registry.select(host) !== null);
  const seen = [showing()];
  for (const lease of [inner, first, second]) {
    registry.modalHost(lease);
    seen.push(showing());
  }
  for (const lease of [inner, second, first]) {
    registry.retire(lease);
    seen.push(showing());
  }
  expect(seen).toEqual([0, 3, 3, 3, 2, 1, 0]);
});

it('passes on the failure of an action only while it matters', async () => {
  const failures: ((error: Error) => void)[] = [];
  const onPress = () => new Promise<void>((_, reject) => failures.push(reject));
  const home = surface('home');
  registry.publish(home, { kind: 'error', text: 'broken', actions: [{ label: 'retry', onPress }] });
  const host = { epoch: registry.epoch() };
  const entry = registry.select(host);
  if (entry === null) throw new Error('nothing shows');
  const [overtaken, last] = [registry.invoke(host, entry, 0), registry.invoke(host, entry, 0)];
  for (const fail of failures) fail(new Error('no way'));
  expect(await overtaken).toBe(false);
  await expect(last).rejects.toThrow('no way');
  registry.publish(home, { kind: 'error', text: 'another' });
  expect(await registry.invoke(host, entry, 0)).toBe(false);
});
