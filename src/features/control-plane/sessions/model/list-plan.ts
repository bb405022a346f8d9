// What a list of the computer's sessions makes of the conversation rows, and of what the sessions ask. What did not change stays
// the very object that it was.
import { fieldsOf, isName, isNumber, isText, isTime, type JsonRecord, nameOr, present, textOr } from '../../../../../lib/json';
import { keepSame } from '../../../../../lib/keep-same';
import { entryOf } from '../../../../../lib/records';
import { sameFact } from '../../../../../lib/same-fact';
import { decodeSessionListPage } from '../../../../../shared/agent-contract/session-list-page';
import { getWorkspaceLabel } from '../../core/config-labels';
import type { RuntimeConfig } from '../../core/runtime-config';
import type { InteractionChange } from '../../prompts/model/interaction-state';
import type { Asked, Requests } from '../../prompts/model/pending-request';
import { normalizePendingPermission, normalizePendingQuestion } from '../../prompts/model/read-pending-request';
import { buildDeviceSummary, hoistPinnedConversations, type Conversation } from './state/conversation';
import type { ConversationsChange } from './state/conversation-read-state';
import { parseSessionModelRef, type ListedSession } from './state/listed-metadata';

export interface SessionListEntry extends ListedSession {
  /** May be empty, as may the directory. */
  readonly title: string;
  readonly directory: string;
  /** How the last turn ended. */
  readonly lastTerminal?: { readonly reason: NonNullable<Conversation['lastTerminalReason']>; readonly at: number };
}

const ENDS: readonly unknown[] = ['completed', 'error', 'aborted'];

/** Throws "session_list_shape" for what is no list. */
export function normalizeSessionList(page: unknown): readonly SessionListEntry[] {
  return decodeSessionListPage(page).sessions.map((session: JsonRecord) => {
    const { id, title, workspace, directory, createdAt, updatedAt, thinkingLevel, lastTerminal } = session;
    const { created, updated } = fieldsOf(session['time']);
    const time = (...values: readonly unknown[]) => values.find(isTime) ?? 0;
    const { reason, at } = fieldsOf(lastTerminal);
    return {
      id: textOr(id, ''),
      title: textOr(title, ''),
      directory: [workspace, directory].find(isName) ?? '',
      createdMs: time(createdAt, created),
      updatedMs: time(updatedAt, updated),
      ...present({
        model: parseSessionModelRef(session['model']),
        thinkingLevel: nameOr(thinkingLevel, undefined),
        lastTerminal: ENDS.includes(reason) && isNumber(at) ? ({ reason, at } as SessionListEntry['lastTerminal']) : undefined,
      }),
    };
  });
}

const STATUSES: Readonly<Record<string, Conversation['status']>> = { busy: 'running', retry: 'queued', offline: 'attention' };

/** What the computer says that a session is doing. */
export const mapSessionStatus = (status: unknown): Conversation['status'] => {
  const { type } = fieldsOf(status);
  return (isText(type) ? entryOf(STATUSES, type) : undefined) ?? 'idle';
};

export interface ListRead {
  /** By session. */
  readonly statuses: JsonRecord;
  readonly config: Pick<RuntimeConfig, 'deviceId' | 'pcBaseUrl' | 'workspacePath'>;
  /** When it was read. */
  readonly at: number;
  /** Sessions of which the line has told more since. */
  readonly told?: {
    /** Those whose status has changed. */
    readonly status: ReadonlySet<string>;
    /** Those that have another name. */
    readonly named: ReadonlySet<string>;
    /** Those that are new or gone. */
    readonly listed: ReadonlySet<string>;
  };
}

/** What the session is doing, as its row says it from now on. */
export const statusAfter = ({ statuses, told }: Pick<ListRead, 'statuses' | 'told'>, id: string, known: Conversation | undefined) =>
  known !== undefined && told?.status.has(id) === true ? known.status : mapSessionStatus(entryOf(statuses, id));

type Device = ReturnType<typeof buildDeviceSummary>;

/** The row of a listed session; `known` is the one that it takes over from. */
export function listedRow(
  entry: SessionListEntry,
  known: Conversation | undefined,
  read: ListRead,
  device: Device = buildDeviceSummary(read.config),
): Conversation {
  const { config, at } = read;
  const directory = entry.directory || known?.directory || config.workspacePath;
  const workspaceName = getWorkspaceLabel(directory);
  const row: Conversation = {
    id: entry.id,
    title: entry.title || known?.title || '未命名会话',
    directory,
    deviceId: device.id,
    deviceName: device.name,
    workspaceName,
    status: statusAfter(read, entry.id, known),
    preview: known?.preview ?? `Working in ${workspaceName}`,
    updatedAt: new Date(entry.updatedMs || at).toISOString(),
    unreadCount: known?.unreadCount ?? 0,
    ...present({ lastTerminalReason: entry.lastTerminal?.reason }),
  };
  return known !== undefined && sameFact(known, row) ? known : row;
}

/** The rows become those of the list. A list without sessions is not believed: it changes nothing. */
export const takeList =
  (sessions: readonly SessionListEntry[], read: ListRead): ConversationsChange =>
  ({ conversations }, { pinnedSessionIds }) => {
    if (sessions.length === 0) return {};
    const { told } = read;
    const known = new Map(conversations.map((row) => [row.id, row]));
    const rows = [...sessions]
      .sort((a, b) => b.updatedMs - a.updatedMs)
      .flatMap((entry) => {
        const row = known.get(entry.id);
        if (row === undefined) return told?.listed.has(entry.id) === true ? [] : listedRow(entry, row, read);
        const title = told?.named.has(entry.id) === true ? row.title : entry.title;
        return listedRow({ ...entry, title }, row, read, { id: row.deviceId, name: row.deviceName });
      });
    const ids = new Set(sessions.map(({ id }) => id));
    const begun = conversations.filter(({ id }) => told?.listed.has(id) === true && !ids.has(id));
    const ordered = hoistPinnedConversations([...begun, ...rows], pinnedSessionIds);
    return { conversations: keepSame(conversations, ordered) };
  };

/** What these sessions ask is what was read; what the others ask stays. Of requests with one id the last counts. */
export function takeRequests<Request extends Asked>(
  open: Requests<Request>,
  sessionIds: ReadonlySet<string>,
  requests: readonly Request[],
): Requests<Request> {
  const next = new Map(Object.entries(open).filter(([id]) => !sessionIds.has(id)));
  for (const request of requests) {
    const { id, sessionID } = request;
    if (sessionIds.has(sessionID)) next.set(sessionID, [...(next.get(sessionID) ?? []).filter((other) => other.id !== id), request]);
  }
  const taken = Object.fromEntries(next);
  return sameFact(open, taken) ? open : taken;
}

interface AskedRead {
  /** As the computer sends them; null when they could not be read: then what is shown stays. */
  readonly permissions: readonly unknown[] | null;
  readonly questions: readonly unknown[] | null;
}

/** What these sessions ask of the user. A question that was answered a moment ago does not come back. */
export const takeAsked =
  (
    sessionIds: ReadonlySet<string>,
    { permissions, questions }: AskedRead,
    wasAnswered: (questionId: string) => boolean,
  ): InteractionChange =>
  ({ pendingPermissionsByConversation: asked, pendingQuestionsByConversation: open }) => ({
    ...(permissions === null
      ? {}
      : { pendingPermissionsByConversation: takeRequests(asked, sessionIds, readList(permissions, normalizePendingPermission)) }),
    ...(questions === null
      ? {}
      : {
          pendingQuestionsByConversation: takeRequests(
            open,
            sessionIds,
            readList(questions, normalizePendingQuestion).filter(({ id }) => !wasAnswered(id)),
          ),
        }),
  });

function readList<Read>(values: readonly unknown[], read: (value: unknown) => Read | null): readonly Read[] {
  return values.flatMap((value) => read(value) ?? []);
}
