// The history of the computer's sessions in short: what a phone aligns with before it adds to a session.
import { fieldsOf, isText } from '../../../lib/json';
import type { MobileViewItem } from '../../../shared/agent-contract/mobile-sync/view';
import { WORK_BATCH_PROFILE } from '../../../shared/agent-contract/work-batch';
import { digestOf } from '../../digest';
import type { Assets } from '../assets';
import type { Session } from './session';
import { describeFile } from './session-files';

const PAGE = 20;
const MESSAGES = 50;
const KEPT = 100;
const hash = (value: unknown) => `sha256:${digestOf(JSON.stringify(value))}`;

export function createWorkHistory(assets: Assets) {
  /** The messages that a phone has, by the version that it was told. One that was told long ago gets all of them again. */
  const sent = new Map<string, readonly MobileViewItem[]>();

  const versionOf = ({ title, items }: Session) => hash([title, items.map((item) => [item.message.id, item.contentVersion])]);

  const entryOf = (session: Session, version: string, known: readonly MobileViewItem[] | undefined) => {
    const { id, title, workspace, items } = session;
    const held = new Set(known);
    const ids = new Set(items.map(({ message }) => message.id));
    sent.set(version, items);
    const [oldest = ''] = sent.keys();
    if (sent.size > KEPT) sent.delete(oldest);
    return {
      sessionId: id,
      title,
      directory: workspace,
      reset: known === undefined,
      removed: known?.flatMap(({ message }) => (ids.has(message.id) ? [] : [message.id])) ?? [],
      cursor: { version, head: items.length === 0 ? null : hash(items.at(-1)?.message.id) },
      messages: items
        .slice(-MESSAGES)
        .filter((item) => !held.has(item))
        .map(({ ordinal, message }) => ({
          id: message.id,
          ordinal,
          role: message.role,
          parts: message.parts
            .filter(({ kind }) => kind === 'text' || kind === 'image' || kind === 'attachment')
            .map((part) => describeFile(part, assets)),
        })),
    };
  };

  /** `cursors` holds, per session, the version that the phone has; `only` asks for one session. */
  return (sessions: readonly Session[], cursors: unknown, only: string | null) => {
    const wanted = only === null ? sessions : sessions.filter(({ id }) => id === only);
    const changed = wanted.flatMap((session) => {
      const { version: known } = fieldsOf(fieldsOf(cursors)[session.id]);
      const version = versionOf(session);
      return version === known ? [] : [{ session, version, known: isText(known) ? sent.get(known) : undefined }];
    });
    return {
      profile: WORK_BATCH_PROFILE,
      mode: 'work',
      more: changed.length > PAGE,
      ...(only !== null && wanted.length === 0 ? { unavailable: [{ sessionId: only }] } : {}),
      sessions: changed.slice(0, PAGE).map(({ session, version, known }) => entryOf(session, version, known)),
    };
  };
}
