// What the user has set: pinned and read conversations, switches, the power level.
import { isRecord, listOf, parseJson } from '../../../../lib/json';
import type { ContentCache } from '../../../platform/content-cache/port';
import type { RawKeys } from './content-cache-store';

export type RemotePreference = 'webrtc' | 'tunnel';
export type PowerSaveLevel = 'performance' | 'balanced' | 'saver';

export const DEFAULT_REMOTE_PREFERENCE: RemotePreference = 'webrtc';

const powerSaveLevels: readonly string[] = ['performance', 'balanced', 'saver'] satisfies PowerSaveLevel[];
const isPowerSaveLevel = (text: string | null): text is PowerSaveLevel => text !== null && powerSaveLevels.includes(text);

const keys = {
  pins: 'control-plane.pinned-sessions.v1',
  reads: 'control-plane.conversation-reads.v1',
  remotePreference: 'control-plane.remote-transport-preference.v1',
  diagnostics: 'orvo.mobile.diagnostics-unlocked',
  powerSaveLevel: 'orvo.mobile.power-save-level',
  powerSaveFlag: 'orvo.mobile.power-save',
  lanDirect: 'orvo.mobile.lan-direct-enabled',
} as const;

/** The phone's secure store is slow. */
const MOST_READS = 1000;

export function createPreferences(store: RawKeys, takeTurn: ContentCache['takeTurn']) {
  let lanDirect: boolean | undefined;
  const loadPinnedSessions = async (): Promise<ReadonlySet<string>> => {
    const ids = listOf(parseJson(await store.read(keys.pins)));
    return new Set(ids.filter((id): id is string => typeof id === 'string' && id !== ''));
  };
  const loadConversationReads = async (): Promise<Readonly<Record<string, number>>> => {
    const stored = parseJson(await store.read(keys.reads));
    const marks = isRecord(stored) ? Object.entries(stored) : [];
    return Object.fromEntries(marks.filter((mark): mark is [string, number] => Number.isFinite(mark[1])));
  };

  return {
    loadPinnedSessions,
    loadConversationReads,
    /** Which sessions are pinned now and which no longer. All others stay as another page of the app may have saved them. */
    savePinnedSessions: (changed: ReadonlyMap<string, boolean>) =>
      takeTurn(keys.pins, async () => {
        const ids = new Set([...(await loadPinnedSessions()), ...changed.keys()]);
        await store.write(keys.pins, JSON.stringify([...ids].filter((id) => changed.get(id) !== false)));
      }),
    /** The same for the moments up to which sessions were read. The one without a name stands for all that were dropped. */
    saveConversationReads: (changed: ReadonlyMap<string, number>) =>
      takeTurn(keys.reads, async () => {
        const marks = Object.entries({ ...(await loadConversationReads()), ...Object.fromEntries(changed) });
        const newest = marks.sort(([, a], [, b]) => b - a).slice(0, MOST_READS + 1);
        const kept = newest.map(([id, at], place) => [place < MOST_READS ? id : '', at]);
        await store.write(keys.reads, JSON.stringify(Object.fromEntries(kept)));
      }),

    async loadRemotePreference(): Promise<RemotePreference> {
      return (await store.read(keys.remotePreference)) === 'tunnel' ? 'tunnel' : DEFAULT_REMOTE_PREFERENCE;
    },
    saveRemotePreference: (preference: RemotePreference) => store.write(keys.remotePreference, preference),
    /** Answers whether there was a saved preference to remove. */
    async retireLegacyRemotePreference(): Promise<boolean> {
      const stored = await store.read(keys.remotePreference).catch(() => null);
      if (stored === null) return false;
      await store.delete(keys.remotePreference).catch(() => undefined);
      return true;
    },

    async loadDiagnosticsUnlocked(): Promise<boolean> {
      return (await store.read(keys.diagnostics)) === '1';
    },
    saveDiagnosticsUnlocked: (unlocked: boolean) => store.write(keys.diagnostics, unlocked ? '1' : '0'),

    async loadPowerSaveLevel(): Promise<PowerSaveLevel> {
      try {
        const level = await store.read(keys.powerSaveLevel);
        if (isPowerSaveLevel(level)) return level;
        // An older version kept a mere switch.
        const flag = await store.read(keys.powerSaveFlag);
        if (flag === null) return 'performance';
        const adopted = flag === '1' ? 'saver' : 'performance';
        await store.write(keys.powerSaveLevel, adopted);
        return adopted;
      } catch {
        return 'performance';
      }
    },
    savePowerSaveLevel: (level: PowerSaveLevel) => store.write(keys.powerSaveLevel, level),

    /** Read once: every recovery asks, and nothing in the app changes it. */
    async loadLanDirectEnabled(): Promise<boolean> {
      lanDirect ??= (await store.read(keys.lanDirect)) !== '0';
      return lanDirect;
    },
  };
}
