// The conversation list as people read it: by workspace, or all in one. Its order is frozen while the list is open, so that nothing
// jumps under a finger; what is new stands above what was there.
import { DAY } from '../../../../../lib/clock';
import { present } from '../../../../../lib/json';
import { workspaceKeyOf } from '../../../../../shared/agent-contract/workspace-key';
import { getWorkspaceLabel } from '../../core/config-labels';
import type { RuntimeData, WorkspaceData } from '../../core/state';
import type { Conversation } from './state/conversation';
import { isAtWork, timeOf } from './state/conversation';

const GROUP_SESSION_LIMIT = 10;
const AUTO_FOLD_AFTER_MS = 3 * DAY;
const AUTO_HIDE_AFTER_MS = 15 * DAY;

interface WorkspaceGroup {
  /** The same for every spelling of its path: another may be told while the list is open. */
  readonly key: string;
  /** Empty for conversations without a workspace: they have their place only in the list of all. */
  readonly path: string;
  readonly name: string;
  readonly conversations: readonly Conversation[];
  /** 0 without conversations. */
  readonly lastActivity: number;
  readonly isCurrent: boolean;
  /** When it was pinned; the larger number stands first. */
  readonly pinned?: number;
  readonly removed: boolean;
  /** Whether the user has folded or unfolded it. */
  readonly metaFolded?: boolean;
}

/** The order as it was when the list was opened: groups by their keys, conversations by their ids. */
export interface OrderSnapshot {
  readonly groups: readonly string[];
  readonly conversations: ReadonlyMap<string, readonly string[]>;
  readonly lastActivity: ReadonlyMap<string, number>;
  readonly allConversations: readonly string[];
  /** When its last conversation changed; Infinity without any. */
  readonly oldest: number;
  readonly frozenAt: number;
}

export type SessionListRow =
  | {
      readonly kind: 'workspace';
      readonly path: string;
      readonly name: string;
      readonly count: number;
      readonly isCurrent: boolean;
      readonly pinned: boolean;
      readonly folded: boolean;
    }
  | {
      readonly kind: 'session';
      readonly conversation: Conversation;
      readonly workspace: string;
      /** In the list of all conversations each one names its workspace. */
      readonly showWorkspaceTag?: true;
      readonly workspaceName?: string;
    }
  | { readonly kind: 'group-more'; readonly workspace: string; readonly hidden: number; readonly expanded: boolean }
  | { readonly kind: 'hidden-workspaces'; readonly hiddenGroups: number; readonly hiddenSessions: number; readonly expanded: boolean };

/** Decides which spellings of a path are one workspace; undefined while the computer is not known. */
export function connectedPcPlatform({
  availableDevices,
  runtimeConfig,
}: Pick<RuntimeData, 'availableDevices' | 'runtimeConfig'>): string | undefined {
  return availableDevices.find(({ id }) => id === runtimeConfig.deviceId)?.platform;
}

/** Rows of the same age keep their order, or with `byId` are in the order of their ids. */
function newestFirst(rows: readonly Conversation[], byId = false): readonly Conversation[] {
  const timed = rows.map((row) => ({ row, time: timeOf(row) }));
  return timed.sort((a, b) => b.time - a.time || (byId ? compare(a.row.id, b.row.id) : 0)).map(({ row }) => row);
}

const compare = (a: string, b: string) => (a < b ? -1 : a > b ? 1 : 0);

interface Workspaces {
  readonly conversations: readonly Conversation[];
  readonly recents: readonly string[];
  readonly current: string;
  readonly meta: WorkspaceData['workspaceMeta'];
  readonly hostPlatform: string | undefined;
}

export function collectGroups({ conversations, recents, current, meta, hostPlatform }: Workspaces): readonly WorkspaceGroup[] {
  // Thousands of conversations share a few hundred paths. "none" is for those without a workspace: the empty key is that of the root.
  const keys = new Map([['', 'none']]);
  const keyOf = (path: string) => {
    const key = keys.get(path) ?? workspaceKeyOf(path, hostPlatform);
    keys.set(path, key);
    return key;
  };
  const groups = new Map<string, { path: string; readonly rows: Conversation[] }>();
  const groupOf = (path: string) => {
    const key = keyOf(path);
    const group = groups.get(key) ?? { path, rows: [] };
    groups.set(key, group);
    return group;
  };
  for (const row of conversations) groupOf(row.directory).rows.push(row);
  for (const path of recents) groupOf(path);
  if (current !== '') groupOf(current).path = current;

  const marks = new Map(Object.entries(meta).map(([path, entry]) => [keyOf(path), entry]));
  return Array.from(groups, ([key, { path, rows }]) => {
    const { pinned, removed = false, folded: metaFolded } = marks.get(key) ?? {};
    return {
      key,
      path,
      name: getWorkspaceLabel(path),
      conversations: rows,
      lastActivity: rows.reduce((latest, row) => Math.max(latest, timeOf(row)), 0),
      isCurrent: current !== '' && key === keyOf(current),
      removed,
      ...present({ pinned, metaFolded }),
    };
  });
}

export function computeOrderSnapshot(groups: readonly WorkspaceGroup[], frozenAt: number): OrderSnapshot {
  const ordered = [...groups].sort(
    (a, b) => (b.pinned ?? -Infinity) - (a.pinned ?? -Infinity) || b.lastActivity - a.lastActivity || compare(a.path, b.path),
  );
  const all = newestFirst([...new Map(groups.flatMap(({ conversations }) => conversations.map((row) => [row.id, row]))).values()], true);
  const last = all.at(-1);
  return {
    groups: ordered.map(({ key }) => key),
    conversations: new Map(groups.map(({ key, conversations }) => [key, newestFirst(conversations).map(({ id }) => id)])),
    lastActivity: new Map(groups.map(({ key, lastActivity }) => [key, lastActivity])),
    allConversations: all.map(({ id }) => id),
    oldest: last === undefined ? Infinity : timeOf(last),
    frozenAt,
  };
}

/** The same order and below it what has been loaded since: conversations older than all that it holds. */
export function withOlder(snapshot: OrderSnapshot, groups: readonly WorkspaceGroup[]): OrderSnapshot {
  const olderOnes = groups.flatMap((group) => {
    const conversations = group.conversations.filter((row) => timeOf(row) < snapshot.oldest);
    return conversations.length === 0 ? [] : [{ ...group, conversations }];
  });
  if (olderOnes.length === 0) return snapshot;
  if (snapshot.allConversations.length === 0) return computeOrderSnapshot(groups, snapshot.frozenAt);
  const older = computeOrderSnapshot(olderOnes, snapshot.frozenAt);
  const conversations = new Map(snapshot.conversations);
  for (const [key, ids] of older.conversations) conversations.set(key, [...(conversations.get(key) ?? []), ...ids]);
  const active = [...snapshot.lastActivity].filter(([, at]) => at !== 0);
  return {
    ...older,
    groups: [...new Set([...snapshot.groups, ...older.groups])],
    conversations,
    lastActivity: new Map([...older.lastActivity, ...active]),
    allConversations: [...snapshot.allConversations, ...older.allConversations],
  };
}

/** Whether the group rested for that long when the list was opened; one without conversations has no age. */
function wasIdle({ key }: WorkspaceGroup, { lastActivity, frozenAt }: OrderSnapshot, ms: number): boolean {
  const at = lastActivity.get(key) ?? 0;
  return at !== 0 && at < frozenAt - ms;
}

const effectiveFolded = (group: WorkspaceGroup, snapshot: OrderSnapshot) =>
  group.metaFolded ?? wasIdle(group, snapshot, AUTO_FOLD_AFTER_MS);

function groupVisible(group: WorkspaceGroup, snapshot: OrderSnapshot): boolean {
  // What one begins there must not be out of sight.
  if (group.isCurrent) return true;
  if (group.removed) return false;
  if (group.pinned !== undefined) return true;
  return (snapshot.lastActivity.get(group.key) ?? 0) !== 0 && !wasIdle(group, snapshot, AUTO_HIDE_AFTER_MS);
}

/** Pinned ones first, then what is new since the list was opened, then the rest as it was. */
function inFrozenOrder(
  conversations: readonly Conversation[],
  frozen: readonly string[],
  pins: ReadonlySet<string>,
  byId = false,
): readonly Conversation[] {
  const known = new Set(frozen);
  const free = new Map(conversations.filter(({ id }) => !pins.has(id)).map((row) => [row.id, row]));
  return [
    ...newestFirst(
      conversations.filter(({ id }) => pins.has(id)),
      byId,
    ),
    ...newestFirst(
      [...free.values()].filter(({ id }) => !known.has(id)),
      byId,
    ),
    ...frozen.flatMap((id) => free.get(id) ?? []),
  ];
}

interface ListView {
  readonly groups: readonly WorkspaceGroup[];
  readonly snapshot: OrderSnapshot;
  readonly pins: ReadonlySet<string>;
  /** Keys of the groups that show all their conversations. */
  readonly expandedGroups: ReadonlySet<string>;
  readonly showHidden?: boolean;
}

export function buildWorkspaceRows({ groups, snapshot, pins, expandedGroups, showHidden = false }: ListView): readonly SessionListRow[] {
  const byKey = new Map(groups.map((group) => [group.key, group]));
  const rows: SessionListRow[] = [];
  let [hiddenGroups, hiddenSessions] = [0, 0];
  for (const workspace of snapshot.groups) {
    const group = byKey.get(workspace);
    if (group === undefined || group.path === '') continue;
    const { path, name, conversations, isCurrent, removed, pinned } = group;
    if (!groupVisible(group, snapshot)) {
      if (removed || conversations.length === 0) continue;
      hiddenGroups++;
      hiddenSessions += conversations.length;
      if (!showHidden) continue;
    }
    const folded = effectiveFolded(group, snapshot);
    rows.push({ kind: 'workspace', path, name, count: conversations.length, isCurrent, pinned: pinned !== undefined, folded });
    if (folded) continue;
    const ordered = inFrozenOrder(conversations, snapshot.conversations.get(workspace) ?? [], pins);
    const expanded = expandedGroups.has(workspace);
    const shown = expanded ? ordered : ordered.slice(0, GROUP_SESSION_LIMIT);
    rows.push(...shown.map((conversation) => ({ kind: 'session', conversation, workspace }) as const));
    const hidden = ordered.length - shown.length;
    if (hidden > 0 || expanded) rows.push({ kind: 'group-more', workspace, hidden, expanded });
  }
  if (hiddenGroups > 0) rows.push({ kind: 'hidden-workspaces', hiddenGroups, hiddenSessions, expanded: showHidden });
  return rows;
}

export function buildAllConversationRows({
  conversations,
  snapshot,
  pins,
}: Pick<ListView, 'snapshot' | 'pins'> & { readonly conversations: readonly Conversation[] }): readonly SessionListRow[] {
  return inFrozenOrder(conversations, snapshot.allConversations, pins, true).map((conversation) => ({
    kind: 'session',
    conversation,
    workspace: conversation.directory,
    showWorkspaceTag: true,
    workspaceName: getWorkspaceLabel(conversation.directory),
  }));
}

export type DotState = 'ask' | 'error' | 'running' | 'unread' | 'read';

/** `pending`: how much it asks of the user. `readAt`: when the user last read it, or 0. */
export function conversationDotState(conversation: Conversation, pending: number, readAt: number): DotState {
  const { lastTerminalReason } = conversation;
  if (pending > 0) return 'ask';
  if (isAtWork(conversation)) return 'running';
  if (lastTerminalReason === 'error') return 'error';
  return lastTerminalReason === 'completed' && timeOf(conversation) > readAt ? 'unread' : 'read';
}
