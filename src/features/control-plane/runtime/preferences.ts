// What the user sets by hand. A setting is saved once the store has taken it, and only then.
import { entryOf } from '../../../../lib/records';
import type { Command } from '../../../../lib/transition';
import type { Notice, UiData } from '../core/state';
import { timeOf } from '../sessions/model/state/conversation';
import type { Core, SubmitOptions } from './core';
import type { Ask } from './services';

type Preference = UiData['remotePreference'];

/** What the user has changed of many things, each saved by itself: another page of the app may have changed the others. */
function createUnsaved<Value>(valueOf: (id: string) => Value, write: (changed: ReadonlyMap<string, Value>) => Promise<void>) {
  const ids = new Set<string>();
  return {
    add: (id: string) => void ids.add(id),
    /** With what could not be saved before. */
    async save(): Promise<void> {
      const changed = new Map(Array.from(ids, (id) => [id, valueOf(id)]));
      if (changed.size === 0) return;
      await write(changed);
      for (const [id, value] of changed) if (valueOf(id) === value) ids.delete(id);
    },
  };
}

export function createUiActions({ computerNow, domains, read, submit, log, deps: { storage } }: Core, ask: Ask<never, 'recovery'>) {
  const { ui, conversations } = domains;

  /** Runs `save` when the change is committed. */
  const set = async (command: Command, save: () => Promise<void>, options?: SubmitOptions, ...others: readonly Command[]) => {
    const { status } = await submit([command, ...others], options);
    if (status === 'committed') await save();
  };
  const inBackground = (work: Promise<unknown>) => {
    work.catch(() => {
      log('probe', '界面偏好保存失败', false);
    });
  };

  const pins = createUnsaved((id) => read().pinnedSessionIds.has(id), storage.savePinnedSessions);
  const reads = createUnsaved((id) => entryOf(read().conversationReadAtById, id) ?? 0, storage.saveConversationReads);
  const saveMarks = async () => {
    if (!ui.marksRestored()) {
      const saved = await Promise.all([storage.loadPinnedSessions(), storage.loadConversationReads()]);
      await submit([ui.restoreConversationMarks(...saved), conversations.reorderPinned()]);
    }
    await Promise.all([pins.save(), reads.save()]);
  };

  return {
    /** Answers whether the session is pinned now. */
    togglePinnedSession(id: string): boolean {
      pins.add(id);
      inBackground(set(ui.togglePin(id), saveMarks, undefined, conversations.reorderPinned()));
      return read().pinnedSessionIds.has(id);
    },
    markConversationRead(id: string) {
      if (id === '') return;
      const row = read().conversations.find((one) => one.id === id);
      const at = Math.max(computerNow(), row === undefined ? 0 : timeOf(row));
      reads.add(id);
      inBackground(set(ui.markRead(id, at), saveMarks));
    },
    setPowerSaveLevel(level: UiData['powerSaveLevel']) {
      inBackground(set(ui.set({ powerSaveLevel: level }), () => storage.savePowerSaveLevel(level)));
    },
    /** Answers what the switch is now. */
    async toggleDiagnosticsUnlocked(): Promise<boolean> {
      await set(ui.toggleDiagnostics(), () => storage.saveDiagnosticsUnlocked(read().diagnosticsUnlocked));
      return read().diagnosticsUnlocked;
    },
    setRemotePreference(preference: Preference) {
      if (read().remotePreference === preference) return;
      const save = async () => {
        const saved = storage.saveRemotePreference(preference);
        ask.later.recovery.recoverPreference(preference);
        await saved;
      };
      inBackground(set(ui.set({ remotePreference: preference }), save, { givesUp: preference === 'tunnel' ? 'tunnelChosen' : undefined }));
    },
    setFavEditing(editing: boolean) {
      inBackground(submit([ui.set({ favEditing: editing })]));
    },
    setRailDragging(dragging: boolean) {
      inBackground(submit([ui.set({ railDragging: dragging })]));
    },
    reportError(text: string | null, source: Notice['source'] = 'ui', kind: Notice['kind'] = 'failure') {
      inBackground(submit([ui.notice(source, text, kind)]));
    },
  };
}
