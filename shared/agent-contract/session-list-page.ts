// A page of the session list as every engine sends it, the oldest included.
import { isNumber, isRecord, isText, type JsonRecord } from '../../lib/json';
import { AgentContractError } from './agent-contract-error';
import { HOME_THINKING_LEVELS, type ThinkingLevel } from './home-defaults';

interface SessionEntry {
  readonly id: string;
  readonly title: string;
  readonly [field: string]: unknown;
}

/** Times are as the engine counts them. */
interface DirectorySessionEntry extends SessionEntry {
  readonly directory: string;
  readonly time: { readonly created: number; readonly updated: number; readonly archived?: number };
}

/**
 * No tag names the form of an entry: it is known by which set of fields passes its check.
 */
interface WorkspaceSessionEntry extends SessionEntry {
  readonly workspace: string;
  readonly createdAt: number;
  readonly updatedAt: number;
  readonly status: 'idle' | 'busy';
  readonly messageCount: number;
  readonly model: { readonly providerId: string; readonly modelId: string };
  readonly thinkingLevel: ThinkingLevel;
}

export interface SessionListPage {
  readonly sessions: readonly (DirectorySessionEntry | WorkspaceSessionEntry)[];
  readonly nextCursor?: string;
  readonly [field: string]: unknown;
}

/**
 * Typed as unknown so that includes() takes a value that has not been checked yet.
 */
const STATUSES: readonly unknown[] = ['idle', 'busy'];
const LEVELS: readonly unknown[] = HOME_THINKING_LEVELS;

/**
 * `archived` may be missing, but null fails the whole entry.
 */
function isDirectoryEntry({ directory, time }: JsonRecord): boolean {
  return (
    isText(directory) &&
    isRecord(time) &&
    isNumber(time['created']) &&
    isNumber(time['updated']) &&
    (time['archived'] === undefined || isNumber(time['archived']))
  );
}

function isWorkspaceEntry({ workspace, createdAt, updatedAt, status, messageCount, model, thinkingLevel }: JsonRecord): boolean {
  return (
    isText(workspace) &&
    isNumber(createdAt) &&
    isNumber(updatedAt) &&
    STATUSES.includes(status) &&
    isNumber(messageCount) &&
    isRecord(model) &&
    isText(model['providerId']) &&
    isText(model['modelId']) &&
    LEVELS.includes(thinkingLevel)
  );
}

/**
 * An empty title passes, an empty id does not. One complete form is enough: an entry with sound
 * directory fields is accepted whatever its workspace fields hold.
 */
function isEntry(value: unknown): value is DirectorySessionEntry | WorkspaceSessionEntry {
  if (!isRecord(value) || !isText(value['title']) || !isText(value['id']) || value['id'] === '') return false;
  return isDirectoryEntry(value) || isWorkspaceEntry(value);
}

export function decodeSessionListPage(reply: unknown): SessionListPage {
  // A bare array becomes a page with nothing but sessions. A reply that is neither array nor
  // record becomes {}, so its missing sessions are refused by the same test below.
  const { nextCursor, ...page } = Array.isArray(reply) ? { sessions: reply as unknown[] } : isRecord(reply) ? reply : {};
  const { sessions } = page as JsonRecord;
  // One bad entry refuses the whole page, while an empty list is fine. A cursor of '' passes and
  // is kept; null throws.
  if (!Array.isArray(sessions) || !sessions.every(isEntry) || (nextCursor !== undefined && typeof nextCursor !== 'string'))
    throw new AgentContractError('session_list_shape');
  // Other fields of the page, such as total, go through unchecked. The cursor was taken out above
  // so that its key appears only when the reply gave one.
  return { ...page, sessions, ...(nextCursor === undefined ? {} : { nextCursor }) };
}
