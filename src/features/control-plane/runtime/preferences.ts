// What the user sets by hand. A setting is saved once the store has taken it, and only then.
import type { Command } from '../../../../lib/transition';
import type { Notice, UiData } from '../core/state';
import { timeOf } from '../sessions/model/state/conversation';
import type { Core, SubmitOptions } from './core';
import type { Ask } from './services';

type Preference = UiData['remotePreference'];

export function createUiActions({ domains, read, submit, clock, log, deps: { storage } }: Core, ask: Ask<never, 'recovery'>) {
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

  const savePins = () => storage.savePinnedSessions(read().pinnedSessionIds);
  const saveReads = () => storage.saveConversationReads(read().conversationReadAtById);
  /** While the saved pins and read marks are not in the state yet, saving it would wipe them: they are fetched first. */
  const saveMarks = async (save: () => Promise<void>) => {
    if (ui.marksRestored()) return save();
    const [pins, reads] = await Promise.all([storage.loadPinnedSessions(), storage.loadConversationReads()]);
    await submit([ui.restoreConversationMarks(pins, reads), conversations.reorderPinned()]);
    await Promise.all([savePins(), saveReads()]);
  };

  return {
    /** Answers whether the session is pinned now. */
    togglePinnedSession(id: string): boolean {
      inBackground(set(ui.togglePin(id), () => saveMarks(savePins), undefined, conversations.reorderPinned()));
      return read().pinnedSessionIds.has(id);
    },
    markConversationRead(id: string) {
      if (id === '') return;
      const row = read().conversations.find((one) => one.id === id);
      // The computer's clock may be ahead of the phone's.
      const at = Math.max(clock.wall(), row === undefined ? 0 : timeOf(row));
      inBackground(set(ui.markRead(id, at), () => saveMarks(saveReads)));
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
