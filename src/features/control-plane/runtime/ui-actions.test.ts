import { describe, expect, it } from 'vitest';
import { createDomainStore } from '../../../../tests/domain-store';
import type { RuntimeData } from '../core/state';
import { createUiActions } from './ui-actions';

/** Actions over the real store, with a storage that can fail to read. */
function createPhone(saved = { pins: ['saved'], reads: { s1: 5 } }, seed: Partial<RuntimeData> = {}) {
  const { domains, store, submit, clock } = createDomainStore(seed);
  const phone = { readable: true, ...saved, log: [] as string[] };
  const load = <Value>(value: Value) => (phone.readable ? Promise.resolve(value) : Promise.reject(new Error('unreadable')));
  const note = (text: string) => {
    phone.log.push(text);
    return Promise.resolve();
  };
  const actions = createUiActions({
    ui: domains.ui,
    read: store.getState,
    submit(command, capture) {
      capture?.();
      return submit(command);
    },
    submitPinned: (command) => submit(command, domains.conversations.reorderPinned()),
    storage: {
      loadPinnedSessions: () => load(new Set(phone.pins)),
      loadConversationReads: () => load(phone.reads),
      savePinnedSessions(pins) {
        phone.pins = [...pins];
        return note('pins');
      },
      saveConversationReads(reads) {
        phone.reads = { s1: 0, ...reads };
        return note('reads');
      },
      saveRemotePreference: note,
      savePowerSaveLevel: note,
      saveDiagnosticsUnlocked: (unlocked) => note(`diagnostics ${unlocked}`),
    },
    now: () => 9,
    capturePreferenceChange: (preference) => phone.log.push(`capture ${preference}`),
    recoverPreference: (preference) => phone.log.push(`recover ${preference}`),
    onBackgroundError: (error) => phone.log.push(String(error)),
  });
  return { phone, actions, domains, submit, settle: clock.settle, read: store.getState };
}

describe('what the user sets', () => {
  it('never wipes pins and read marks that could not be read yet', async () => {
    const { phone, actions, domains, submit, settle, read } = createPhone();
    phone.readable = false;
    expect(actions.togglePinnedSession('new')).toBe(true);
    actions.markConversationRead('s1');
    await settle();
    expect([phone.pins, phone.reads, phone.log]).toEqual([['saved'], { s1: 5 }, ['Error: unreadable', 'Error: unreadable']]);

    phone.readable = true;
    actions.markConversationRead('s2');
    await settle();
    expect([phone.reads, phone.pins]).toEqual([{ s1: 9, s2: 9 }, ['saved', 'new']]);
    // What was read at the start arrives at last: it must not bring back what the user has removed since.
    actions.togglePinnedSession('saved');
    await submit(domains.ui.restoreConversationMarks(new Set(['saved']), {}));
    await settle();
    expect([phone.pins, [...read().pinnedSessionIds]]).toEqual([['new'], ['new']]);
  });

  it('is saved once the store has taken it', async () => {
    const { phone, actions, settle } = createPhone();
    actions.setRemotePreference('webrtc');
    actions.setRemotePreference('tunnel');
    actions.setPowerSaveLevel('saver');
    expect(await actions.toggleDiagnosticsUnlocked()).toBe(true);
    actions.markConversationRead('');
    await settle();
    expect(phone.log).toEqual(['capture tunnel', 'tunnel', 'recover tunnel', 'saver', 'diagnostics true']);
  });

  it('leaves a notice until something newer says otherwise', async () => {
    const { actions, domains, submit, read } = createPhone();
    actions.reportError('broken', 'recovery');
    await submit(domains.ui.clearHealthyRecovery());
    await submit(domains.ui.clearAfterRefresh());
    expect(read()).toMatchObject({ error: 'broken', notice: { source: 'recovery', kind: 'failure', text: 'broken' } });
    await submit(domains.connection.lifecycle('connected'), domains.ui.clearAfterRefresh());
    expect(read()).toMatchObject({ error: null, notice: null });
  });
});
