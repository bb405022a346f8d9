// What the user sets by hand. A setting is saved once the store has taken it, and only then.
import type { Command, TransitionResult } from '../../../../lib/transition';
import type { Notice, UiData } from '../core/state';
import type { UiState } from './model/ui-state';

type Marks = UiData['conversationReadAtById'];
type Preference = UiData['remotePreference'];

export interface UiActionDeps {
  readonly ui: UiState;
  read(): UiData;
  /** `capture` runs within the commit, before the store is written. */
  submit(command: Command<'ui'>, capture?: () => void): Promise<TransitionResult>;
  /** The same, and the conversation list takes up the new pins in the same change. */
  submitPinned(command: Command<'ui'>): Promise<TransitionResult>;
  readonly storage: {
    loadPinnedSessions(): Promise<ReadonlySet<string>>;
    savePinnedSessions(pins: ReadonlySet<string>): Promise<void>;
    loadConversationReads(): Promise<Marks>;
    saveConversationReads(marks: Marks): Promise<void>;
    saveRemotePreference(preference: Preference): Promise<void>;
    savePowerSaveLevel(level: UiData['powerSaveLevel']): Promise<void>;
    saveDiagnosticsUnlocked(unlocked: boolean): Promise<void>;
  };
  /** Wall time in milliseconds. */
  now(): number;
  /** Stops what the new preference does without. */
  capturePreferenceChange(preference: Preference): void;
  recoverPreference(preference: Preference): void;
  onBackgroundError(error: unknown): void;
}

export function createUiActions(deps: UiActionDeps) {
  const { ui, read, submit, submitPinned, storage } = deps;

  /** Runs `save` when the change is committed. */
  const set = async (change: Promise<TransitionResult>, save: () => Promise<void>) => {
    const { status } = await change;
    if (status === 'committed') await save();
  };
  const inBackground = (work: Promise<unknown>) => {
    work.catch(deps.onBackgroundError);
  };

  const savePins = () => storage.savePinnedSessions(read().pinnedSessionIds);
  const saveReads = () => storage.saveConversationReads(read().conversationReadAtById);
  /** While the saved pins and read marks are not in the state yet, saving it would wipe them: they are fetched first. */
  const saveMarks = async (save: () => Promise<void>) => {
    if (ui.marksRestored()) return save();
    const [pins, reads] = await Promise.all([storage.loadPinnedSessions(), storage.loadConversationReads()]);
    await submitPinned(ui.restoreConversationMarks(pins, reads));
    await Promise.all([savePins(), saveReads()]);
  };

  return {
    /** Answers whether the session is pinned now. */
    togglePinnedSession(id: string): boolean {
      inBackground(set(submitPinned(ui.togglePin(id)), () => saveMarks(savePins)));
      return read().pinnedSessionIds.has(id);
    },
    markConversationRead(id: string) {
      if (id !== '') inBackground(set(submit(ui.markRead(id, deps.now())), () => saveMarks(saveReads)));
    },
    setPowerSaveLevel(level: UiData['powerSaveLevel']) {
      inBackground(set(submit(ui.setPowerSaveLevel(level)), () => storage.savePowerSaveLevel(level)));
    },
    /** Answers what the switch is now. */
    async toggleDiagnosticsUnlocked(): Promise<boolean> {
      await set(submit(ui.toggleDiagnostics()), () => storage.saveDiagnosticsUnlocked(read().diagnosticsUnlocked));
      return read().diagnosticsUnlocked;
    },
    setRemotePreference(preference: Preference) {
      let changed = false;
      const capture = () => {
        changed = read().remotePreference !== preference;
        if (changed) deps.capturePreferenceChange(preference);
      };
      const save = async () => {
        if (!changed) return;
        const saved = storage.saveRemotePreference(preference);
        try {
          deps.recoverPreference(preference);
        } finally {
          await saved;
        }
      };
      inBackground(set(submit(ui.setRemotePreference(preference), capture), save));
    },
    setFavEditing(editing: boolean) {
      inBackground(submit(ui.setFavEditing(editing)));
    },
    setRailDragging(dragging: boolean) {
      inBackground(submit(ui.setRailDragging(dragging)));
    },
    reportError(text: string | null, source: Notice['source'] = 'ui', kind: Notice['kind'] = 'failure') {
      inBackground(submit(ui.notice(source, text, kind)));
    },
  };
}
export type UiActions = ReturnType<typeof createUiActions>;
