// The history of the computer's sessions in short: what a phone aligns with before it adds to a session.
import { isRecord } from '../../../lib/json';
import { sha256HexOfText } from '../../../lib/sha256';
import { WORK_BATCH_PROFILE } from '../../../shared/agent-contract/work-batch';
import type { Assets } from '../assets';
import type { Session } from './session';
import { describeFile } from './session-files';

/**
 * Tells a phone which sessions differ from what it last saw. Each wanted session is hashed from
 * its title and the ids and content versions of its items, and drops out when the phone's cursor
 * holds the same hash. The rest go out with their newest 50 messages. Nothing is remembered
 * between calls, so each session sent is a reset with no removals listed.
 */
const PAGE = 20;
const MESSAGES = 50;
const hash = (value: unknown) => `sha256:${sha256HexOfText(JSON.stringify(value))}`;

/** `cursors` holds, per session, the version that the phone has; `only` asks for one session. */
export function workBatch(sessions: readonly Session[], cursors: unknown, only: string | null, assets: Assets) {
  const wanted = only === null ? sessions : sessions.filter(({ id }) => id === only);
  const known = isRecord(cursors) ? cursors : {};
  const changed = wanted
    .map((session) => ({ session, version: hash([session.title, session.items.map((item) => [item.message.id, item.contentVersion])]) }))
    .filter(({ session, version }) => {
      // A missing or malformed cursor counts as no version, so the session is sent.
      const cursor = known[session.id];
      return !(isRecord(cursor) && cursor['version'] === version);
    });
  // With 45 changed sessions a call carries 20 and sets `more`. Once the phone returns those
  // versions, the next calls carry 20 and then 5.
  return {
    profile: WORK_BATCH_PROFILE,
    mode: 'work',
    more: changed.length > PAGE,
    ...(only !== null && wanted.length === 0 ? { unavailable: [{ sessionId: only }] } : {}),
    sessions: changed.slice(0, PAGE).map(({ session: { id, title, workspace, items }, version }) => ({
      sessionId: id,
      title,
      directory: workspace,
      reset: true,
      removed: [],
      cursor: { version, head: items.length === 0 ? null : hash(items.at(-1)?.message.id) },
      messages: items.slice(-MESSAGES).map(({ ordinal, message }) => ({
        id: message.id,
        ordinal,
        role: message.role,
        parts: message.parts
          .filter(({ kind }) => kind === 'text' || kind === 'image' || kind === 'attachment')
          .map((part) => describeFile(part, assets)),
      })),
    })),
  };
}
