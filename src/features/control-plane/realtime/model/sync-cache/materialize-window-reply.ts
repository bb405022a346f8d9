// The phone's copy of one window of a session's messages, and how a reply changes it.
import { fieldsOf, isRecord, listOf, present } from '../../../../../../lib/json';
import { sameFact } from '../../../../../../lib/same-fact';
import type { MobileOwner, MobileWindow } from '../../../../../../shared/agent-contract/mobile-sync/envelope';
import type { MobileHistoryPage, MobileMessagesReply } from '../../../../../../shared/agent-contract/mobile-sync/messages';
import { messageIdOf } from '../../../../../../shared/agent-contract/mobile-sync/view';
import type { MobileViewItem } from '../../../../../../shared/agent-contract/mobile-sync/view';
import { cacheWindowKey, DEFAULT_WINDOW_LIMIT } from './cache-window-key';
import type { WindowRequest } from './cache-window-key';
import { completeAux, sameOwner } from './materialize-aux-reply';
import type { CachedAux } from './materialize-aux-reply';
import { miss } from './mobile-sync-cache-miss';

export interface CachedWindow {
  readonly owner: MobileOwner;
  readonly sessionId: string;
  readonly contentVersion: string;
  /** The name that the window is kept under. */
  readonly geometryKey: string;
  readonly window: MobileWindow;
  readonly page: MobileHistoryPage;
  readonly aux: CachedAux;
  /** Messages that are gone for good while the view has the same boot and epoch. */
  readonly tombstones: readonly string[];
}

type Reply<Status> = Extract<MobileMessagesReply, { readonly status: Status }>;

export function materializeWindowReply(
  cached: CachedWindow | undefined,
  reply: MobileMessagesReply,
  request?: WindowRequest,
): CachedWindow {
  const aux = completeAux(reply.aux);
  const geometryKey = geometryOf(reply, request);
  const known = cached !== undefined && isSound(cached) ? cached : undefined;
  const { owner, sessionId, contentVersion, window } = reply;

  if (reply.status === 'notModified' || reply.status === 'diff') {
    if (cached === undefined) return miss('body_missing');
    if (known === undefined) return miss('body_invalid');
    if (!sameOwner(known.owner, owner) || known.sessionId !== sessionId) return miss('owner');
    if (known.geometryKey !== geometryKey) return miss('geometry');
    if (known.contentVersion !== (reply.status === 'diff' ? reply.baseVersion : contentVersion)) return miss('version');
    if (reply.status === 'notModified') return sameFact(known.window, window) ? { ...known, aux } : miss('geometry');
  }
  const view = reply.status === 'diff' ? reply.changes.view : reply.page.view;
  const old = known?.page.view;
  const isContinued =
    sameOwner(known?.owner, owner) && known?.sessionId === sessionId && old?.boot === view.boot && old.epoch === view.epoch;
  const before = isContinued ? known : undefined;
  if (before !== undefined && view.revision < before.page.view.revision) miss('regressed');
  const content = reply.status === 'diff' ? applyChanges(before ?? miss('epoch'), reply) : replacePage(before, reply);
  const next = { owner, sessionId, contentVersion, geometryKey, window, ...content, aux };
  return isSound(next) ? next : miss('body_invalid');
}

/** The reply must show the window that was asked for, unless its anchor is gone. */
function geometryOf({ sessionId, window, ...reply }: MobileMessagesReply, request: WindowRequest | undefined): string {
  const isPlacedAnew = reply.resetReason !== undefined;
  const { limit, anchor } = window;
  if (request !== undefined) {
    const isWanted = (request.limit ?? DEFAULT_WINDOW_LIMIT) === limit && (isPlacedAnew || (request.anchor ?? null) === anchor);
    if (!isWanted) miss('geometry');
  }
  if (isPlacedAnew) return cacheWindowKey(sessionId, { limit });
  return cacheWindowKey(sessionId, request ?? { limit, ...(anchor === null ? {} : { anchor }) });
}

type Content = Pick<CachedWindow, 'page' | 'tombstones'>;

const byId = (items: readonly MobileViewItem[]) => new Map(items.map((item) => [messageIdOf(item), item]));

function applyChanges({ page, tombstones }: CachedWindow, { changes, window }: Reply<'diff'>): Content {
  const items = byId(page.view.items);
  const gone = new Set([...tombstones, ...changes.removed]);
  for (const { message } of changes.items) {
    const { id, previousMessageId } = message;
    if (previousMessageId !== undefined && previousMessageId !== id) gone.add(previousMessageId);
  }
  for (const item of changes.items) {
    const id = messageIdOf(item);
    if ((items.get(id)?.contentVersion ?? 0) > item.contentVersion) miss('regressed');
    if (gone.has(id)) miss('body_invalid');
    items.set(id, item);
  }
  const shown = [...items.values()]
    .filter((item) => !gone.has(messageIdOf(item)) && item.ordinal >= window.from && item.ordinal < window.to)
    .sort((a, b) => a.ordinal - b.ordinal);
  const removed = gone.size > 0 ? [...gone] : undefined;
  const view = { ...changes.view, kind: 'snapshot' as const, items: shown, ...present({ removed }) };
  return { page: { ...changes.extras, messages: shown.map(({ message }) => message), busy: view.busy, view }, tombstones: removed ?? [] };
}

function replacePage(before: CachedWindow | undefined, { page }: Reply<'snapshot' | 'reset'>): Content {
  const old = byId(before?.page.view.items ?? []);
  const gone = new Set([...(before?.tombstones ?? []), ...(page.view.removed ?? [])]);
  for (const item of page.view.items) {
    if ((old.get(messageIdOf(item))?.contentVersion ?? 0) > item.contentVersion) miss('regressed');
    if (gone.has(messageIdOf(item))) miss('body_invalid');
  }
  const tombstones = [...gone];
  return { page: gone.size === 0 ? page : { ...page, view: { ...page.view, removed: tombstones } }, tombstones };
}

/** Whether a copy agrees with itself. One from storage may hold anything. */
function isSound(copy: CachedWindow): boolean {
  const { owner, window, contentVersion, geometryKey, tombstones, page } = fieldsOf(copy);
  const { boot, scope } = fieldsOf(owner);
  const { from, to, total, limit } = fieldsOf(window) as Partial<MobileWindow>;
  const { messages, busy, view } = fieldsOf(page);
  const { kind, range, items, removed, ...head } = fieldsOf(view);
  const isComplete =
    [boot, scope, contentVersion, geometryKey].every((text) => typeof text === 'string') &&
    [messages, items, tombstones].every(Array.isArray) &&
    listOf(items).every((item) => isRecord(fieldsOf(item)['message'])) &&
    from !== undefined &&
    to !== undefined &&
    limit !== undefined;
  if (!isComplete || kind !== 'snapshot' || head['boot'] !== boot || head['busy'] !== busy || !sameFact(range, { from, to, total }))
    return false;

  const shown = items as readonly MobileViewItem[];
  const ids = new Set(shown.map(messageIdOf));
  const buried = new Set(listOf(removed));
  return (
    shown.length <= limit &&
    shown.length === listOf(messages).length &&
    ids.size === shown.length &&
    shown.every(({ ordinal, message }, index) => {
      const earliest = index === 0 ? from : (shown[index - 1]?.ordinal ?? 0) + 1;
      return ordinal >= earliest && ordinal < to && sameFact(listOf(messages)[index], message);
    }) &&
    copy.tombstones.every((id) => buried.has(id) && !ids.has(id))
  );
}
