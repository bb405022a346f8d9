// A row of the conversation list, and the order of the rows.
import { getPcHostLabel, getWorkspaceLabel } from '../../../core/config-labels';
import type { RuntimeConfig } from '../../../core/runtime-config';
import type { RuntimeData } from '../../../core/state';

export interface Conversation {
  readonly id: string;
  readonly title: string;
  /** The workspace on the computer that the session works in. */
  readonly directory: string;
  readonly deviceId: string;
  readonly deviceName: string;
  readonly workspaceName: string;
  readonly status: 'idle' | 'running' | 'queued' | 'attention';
  readonly preview: string;
  /** ISO time of the last activity; empty while the computer has not told it. */
  readonly updatedAt: string;
  readonly unreadCount: number;
  /** How the session's last turn ended. */
  readonly lastTerminalReason?: 'completed' | 'error' | 'aborted';
}

/** What the rows of a computer say of it. */
export function buildDeviceSummary({ deviceId, pcBaseUrl }: Pick<RuntimeConfig, 'deviceId' | 'pcBaseUrl'>) {
  const host = getPcHostLabel(pcBaseUrl);
  return { id: deviceId || `pc_${host.replace(/[^\p{L}\p{N}_-]/gu, '_')}`, name: `${host} PC 运行时` };
}

/** The row of a session of which nothing else is known. */
export function newConversation(
  id: string,
  config: Pick<RuntimeConfig, 'deviceId' | 'pcBaseUrl'>,
  directory: string,
  at: number,
): Conversation {
  const { id: deviceId, name: deviceName } = buildDeviceSummary(config);
  const workspaceName = getWorkspaceLabel(directory);
  return {
    id,
    title: '未命名会话',
    directory,
    deviceId,
    deviceName,
    workspaceName,
    status: 'idle',
    preview: `在 ${workspaceName} 中工作`,
    updatedAt: new Date(at).toISOString(),
    unreadCount: 0,
  };
}

/** Pinned rows first; otherwise the order stays. */
export function hoistPinnedConversations(rows: readonly Conversation[], pins: ReadonlySet<string>): readonly Conversation[] {
  if (pins.size === 0) return rows;
  return [...rows.filter(({ id }) => pins.has(id)), ...rows.filter(({ id }) => !pins.has(id))];
}

/** Of the last activity; 0 when it is not known. */
export const timeOf = ({ updatedAt }: Conversation): number => Date.parse(updatedAt) || 0;

/** Newest first, with the pinned rows above the others. */
export function sortConversations(rows: readonly Conversation[], pins: ReadonlySet<string>): readonly Conversation[] {
  return hoistPinnedConversations(
    [...rows].sort((a, b) => timeOf(b) - timeOf(a)),
    pins,
  );
}

/** The workspace that a session works in; empty while its row is not known. */
export const directoryOf = ({ conversations }: { readonly conversations: readonly Conversation[] }, sessionId: string) =>
  conversations.find(({ id }) => id === sessionId)?.directory ?? '';

/** The one that was open last, or else the newest. */
export function lastConversation({ conversations, lastSessionId }: Pick<RuntimeData, 'conversations' | 'lastSessionId'>) {
  const newest = () =>
    conversations.reduce<Conversation | undefined>((a, b) => (a === undefined || timeOf(b) > timeOf(a) ? b : a), undefined);
  return conversations.find(({ id }) => id === lastSessionId) ?? newest();
}

/** The session works on something, or is about to. */
export const isAtWork = ({ status }: Pick<Conversation, 'status'>) => status === 'running' || status === 'queued';

/** The same of a session; false while its row is not known. */
export const isSessionAtWork = ({ conversations }: { readonly conversations: readonly Conversation[] }, sessionId: string) =>
  conversations.some((row) => row.id === sessionId && isAtWork(row));
