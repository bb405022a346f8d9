import { describe, expect, it } from 'vitest';
import { openCore } from '../../../../tests/core';
import type { RuntimeData } from '../core/state';
import type { Conversation } from '../sessions/model/state/conversation';
import { createUiActions } from './preferences';

/** Preferences over the real store, with a storage that can fail to read. */
function open(saved = { pins: ['saved'], reads: { s1: 5 } as Record<string, number> }, seed: Partial<RuntimeData> = {}) {
  const phone = { readable: true, ...saved, log: [] as string[] };
  const load = <Value>(value: Value) => (phone.readable ? Promise.resolve(value) : Promise.reject(new Error('unreadable')));
  const note = (text: string) => {
    phone.log.push(text);
    return Promise.resolve();
  };
  const { core, clock, read } = openCore({
    seed,
    changes: ({ storage }) => ({
      storage: {
        ...storage,
        loadPinnedSessions: () => load(new Set(phone.pins)),
        loadConversationReads: () => load(phone.reads),
        savePinnedSessions(changed) {
          phone.pins = [...new Set([...phone.pins, ...changed.keys()])].filter((id) => changed.get(id) !== false);
          return note('pins');
        },
        saveConversationReads(changed) {
          phone.reads = { ...phone.reads, ...Object.fromEntries(changed) };
          return note('reads');
        },
        saveRemotePreference: note,
        savePowerSaveLevel: note,
        saveDiagnosticsUnlocked: (unlocked) => note(`diagnostics ${unlocked}`),
      },
    }),
  });
  core.resources.provide('recovery', () => {
    phone.log.push('recovery stops');
    return undefined;
  });
  const told = new Proxy({}, { get: (_, method: string) => (argument: string) => void phone.log.push(`${method} ${argument}`) });
  const preferences = createUiActions(core, { later: { recovery: told as never } });
  return { phone, preferences, core, settle: clock.settle, read };
}

describe('what the user sets', () => {
  it('never wipes pins and read marks that could not be read yet', async () => {
    const { phone, preferences, core, settle, read } = open();
    phone.readable = false;
    expect(preferences.togglePinnedSession('new')).toBe(true);
    preferences.markConversationRead('s1');
    await settle();
    expect([phone.pins, phone.reads, phone.log]).toEqual([['saved'], { s1: 5 }, []]);

    phone.readable = true;
    preferences.markConversationRead('s2');
    await settle();
    expect([Object.keys(phone.reads), phone.pins]).toEqual([
      ['s1', 's2'],
      ['saved', 'new'],
    ]);
    // After a fault the next generation shows what was pinned before, while the saved pins are still to be read.
    const again = open({ pins: ['a', 'b'], reads: {} }, { pinnedSessionIds: new Set(['a', 'b']) });
    again.preferences.togglePinnedSession('a');
    await again.settle();
    expect([again.phone.pins, [...again.read().pinnedSessionIds]]).toEqual([['b'], ['b']]);
    // What was read at the start arrives at last: it must not bring back what the user has removed since.
    preferences.togglePinnedSession('saved');
    await core.submit([core.domains.ui.restoreConversationMarks(new Set(['saved']), {})]);
    await settle();
    expect([phone.pins, [...read().pinnedSessionIds]]).toEqual([['new'], ['new']]);
  });

  it('marks a session as read also when its computer is ahead of the phone', async () => {
    const ahead = Date.UTC(2100, 0, 1);
    const row = { id: 's1', updatedAt: new Date(ahead).toISOString() } as Conversation;
    const { phone, preferences, settle } = open({ pins: [], reads: {} }, { conversations: [row] });
    preferences.markConversationRead('s1');
    await settle();
    expect(phone.reads).toEqual({ s1: ahead });
  });

  it('is saved once the store has taken it', async () => {
    const { phone, preferences, settle } = open();
    preferences.setRemotePreference('webrtc');
    preferences.setRemotePreference('tunnel');
    preferences.setPowerSaveLevel('saver');
    expect(await preferences.toggleDiagnosticsUnlocked()).toBe(true);
    preferences.markConversationRead('');
    await settle();
    expect(phone.log).toEqual(['recovery stops', 'tunnel', 'recoverPreference tunnel', 'saver', 'diagnostics true']);
  });

  it('leaves a notice until something newer says otherwise', async () => {
    const { preferences, core, read } = open();
    const { ui, connection } = core.domains;
    preferences.reportError('no connection', 'recovery');
    await core.submit([ui.takeBack('recovery')]);
    expect(read()).toMatchObject({ error: null, notice: null });
    preferences.reportError('broken', 'prompt');
    await core.submit([ui.takeBack('recovery')]);
    await core.submit([ui.clearAfterRefresh()]);
    expect(read()).toMatchObject({ error: 'broken', notice: { source: 'prompt', kind: 'failure', text: 'broken' } });
    await core.submit([connection.lifecycle('connected'), ui.clearAfterRefresh()]);
    expect(read()).toMatchObject({ error: null, notice: null });
  });
});
