// The work sessions that a computer has told of, as one text per computer and workspace.
//
// Callers name the sessions by their ids. On disk each stands under the key of its target, so that a text which ended up
// under another computer shows nothing of it. A text that cannot be understood is handed on as it is: the cache above
// starts empty then, and its next write replaces the text.
import { codedError } from '../../../../lib/coded-error';
import { isRecord, parseJson } from '../../../../lib/json';
import { sha256HexOfText } from '../../../../lib/sha256';
import { formatSessionTargetKey, legacyWorkSessionTarget, parseSessionTargetKey } from '../core/session-target';
import type { RawKeys } from './content-cache-store';

export interface WorkHistoryStorage {
  read(): Promise<string | null>;
  write(text: string): Promise<void>;
  /** Takes sessions of the computer out of what is kept of any of its workspaces. */
  forget(sessionIds: readonly string[]): Promise<void>;
}

const PREFIX = 'orvo.mobile.snapshot.v1.work-history.';

/** `owner` is the JSON text of [environment, account, "work", "pc", computer, workspace]. */
export function createWorkHistoryStorage(store: RawKeys, owner: string, listKeys: () => Promise<readonly string[]>): WorkHistoryStorage {
  const legacyKey = `${PREFIX}${sha256HexOfText(owner)}`;
  const currentKey = `${legacyKey}.targets`;
  const [env, accountId, , , deviceId] = JSON.parse(owner) as readonly unknown[];

  const targetKeyOf = (sessionId: string) => {
    const target = legacyWorkSessionTarget({ env, accountId, deviceId, sessionId });
    return target === null ? undefined : formatSessionTargetKey(target);
  };

  const fromStored = (text: string) =>
    renameSessions(text, (key) => {
      const sessionId = parseSessionTargetKey(key)?.sessionId;
      return sessionId !== undefined && targetKeyOf(sessionId) === key ? sessionId : undefined;
    });

  return {
    async read() {
      const current = await store.read(currentKey);
      if (current !== null) return fromStored(current) ?? current;
      const legacy = await store.read(legacyKey);
      const moved = legacy === null ? undefined : renameSessions(legacy, targetKeyOf);
      if (moved !== undefined) await store.write(currentKey, moved);
      return legacy;
    },
    async write(text) {
      const stored = renameSessions(text, (sessionId) => {
        const key = targetKeyOf(sessionId);
        if (key === undefined) throw codedError('work_history_owner_invalid');
        return key;
      });
      if (stored === undefined) throw codedError('work_history_invalid');
      await store.write(currentKey, stored);
    },
    async forget(sessionIds) {
      // Older versions wrote the ids alone.
      const names = new Set(sessionIds.flatMap((id) => [id, targetKeyOf(id) ?? id]));
      const quoted = Array.from(names, (name) => JSON.stringify(name));
      for (const key of (await listKeys()).filter((key) => key.startsWith(PREFIX))) {
        const text = await store.read(key);
        // They may be long, and most know nothing of it.
        if (text === null || !quoted.some((name) => text.includes(name))) continue;
        const rest = renameSessions(text, (name) => (names.has(name) ? undefined : name));
        if (rest !== undefined) await store.write(key, rest);
      }
    },
  };
}

/** The same text with its sessions under new names; those without one are left out. Undefined for a text that holds no sessions. */
function renameSessions(text: string, rename: (name: string) => string | undefined): string | undefined {
  const snapshot = parseJson(text);
  if (!isRecord(snapshot) || !isRecord(snapshot['sessions'])) return undefined;
  const sessions = Object.entries(snapshot['sessions']).flatMap(([name, session]) => {
    const next = rename(name);
    return next === undefined ? [] : [[next, session] as const];
  });
  return JSON.stringify({ ...snapshot, sessions: Object.fromEntries(sessions) });
}
