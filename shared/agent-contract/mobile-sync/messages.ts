// A window of one session's messages: whole, or as the changes since the version that the phone holds.
import { present, type JsonRecord } from '../../../lib/json';
import { sameFact } from '../../../lib/same-fact';
import { pageWindow, resource, versioned, type MobileOwner, type MobileResource, type MobileWindow } from './envelope';
import { absent, distinct, each, fields, flag, id, ids, json, list, oneOf, optional, refuse, text, token } from './fields';
import {
  message,
  messageIdOf,
  viewHead,
  viewItem,
  viewItems,
  type MobileMessage,
  type MobileView,
  type MobileViewHead,
  type MobileViewItem,
} from './view';

/**
 * These names serve twice: they type the optional lists of a history page, and historyPage checks
 * each of them. A name added here therefore gets both the type and the check.
 */
const LISTS = ['tools', 'subagents', 'compactions', 'meta', 'notices', 'labels', 'ttsr', 'branchSummaries', 'fallbacks'] as const;

export interface MobileHistoryPage extends Partial<Record<(typeof LISTS)[number], readonly JsonRecord[]>> {
  readonly messages: readonly MobileMessage[];
  /** Its items hold the very messages of the page. */
  readonly view: MobileView;
  readonly busy: boolean;
  readonly nextCursor?: string;
  readonly [field: string]: unknown;
}

/**
 * The changed items stand beside the view, not inside it, so the view is a head alone. Busy and
 * turnStartedAt are told in both the view and the extras, and messageChanges demands that they
 * agree.
 */
interface MobileMessageChanges {
  readonly items: readonly MobileViewItem[];
  readonly removed: readonly string[];
  readonly view: MobileViewHead;
  readonly extras: JsonRecord;
}

interface MessagesBase extends MobileResource<'messages'> {
  readonly sessionId: string;
  readonly window: MobileWindow;
  /** The anchor that was asked for is gone; the window was placed anew. */
  readonly resetReason?: 'anchor_stale';
}

export type MobileMessagesReply = MessagesBase &
  (
    | { readonly status: 'notModified' }
    | { readonly status: 'snapshot' | 'reset'; readonly page: MobileHistoryPage }
    | { readonly status: 'diff'; readonly baseVersion: string; readonly changes: MobileMessageChanges }
  );

/** Refuses a view that is of another engine run or of another stretch than the reply says. */
function fitted<View extends MobileViewHead>(view: View, whose: MobileOwner, { from, to, total }: MobileWindow): View {
  // The limit of the window is left out, since a range has only from, to and total. A view without
  // a range compares undefined with an object and is refused, and so is one of kind 'change'.
  const fits = view.kind === 'snapshot' && view.boot === whose.boot && sameFact(view.range, { from, to, total });
  return fits ? view : refuse();
}

function historyPage(value: unknown, whose: MobileOwner, window: MobileWindow): MobileHistoryPage {
  const raw = fields<MobileHistoryPage>(value);
  const messages = distinct(list(raw.messages, message, 200), ({ id }) => id);
  const items = fields<MobileView>(raw.view).items;
  // The two lengths must agree before items are paired by index. With three messages and four
  // items, the map below would drop the fourth unnoticed.
  if (messages.length > window.limit || !Array.isArray(items) || items.length !== messages.length) refuse();
  // viewHead spreads the raw view, so its result still carries the unchecked items. The items key
  // must come after that spread to replace them with the paired ones.
  const view = {
    ...fitted(viewHead(raw.view), whose, window),
    items: messages.map((known, index) => viewItem(items[index], known)),
  };
  if (flag(raw.busy) !== view.busy) refuse();
  for (const name of LISTS) optional(raw[name], (entries) => each(entries, json));
  optional(raw.nextCursor, (cursor) => text(cursor));
  // The spread brings the lists, the cursor and unknown fields as they came; messages and view
  // come last so that the checked values win.
  return { ...(value as MobileHistoryPage), messages, view };
}

function messageChanges(value: unknown, whose: MobileOwner, window: MobileWindow): MobileMessageChanges {
  const raw = fields<MobileMessageChanges>(value);
  const items = viewItems(raw.items);
  if (items.length > window.limit) refuse();
  const removed = ids(raw.removed);
  const present = new Set(items.map(messageIdOf));
  // An id may be changed or removed, not both: with item m1 and removed ['m1'], the result would
  // depend on which is applied first.
  if (removed.some((gone) => present.has(gone))) refuse();
  // viewHead would pass items along unchecked inside the head, so they are refused here first.
  absent(fields<MobileView>(raw.view).items);
  const view = fitted(viewHead(raw.view), whose, window);
  const extras = fields<{ busy: boolean; turnStartedAt: number; messages: unknown; view: unknown }>(raw.extras);
  absent(extras.messages, extras.view);
  // Comparing with the checked view also checks turnStartedAt in the extras. Absent on both sides
  // fits, but null against absent does not.
  if (flag(extras.busy) !== view.busy || extras.turnStartedAt !== view.turnStartedAt) refuse();
  return { items, removed, view, extras: json(raw.extras) };
}

export function decodeMobileMessages(reply: unknown): MobileMessagesReply {
  const raw = versioned<MessagesBase & { status: string; page: MobileHistoryPage; changes: MobileMessageChanges; baseVersion: string }>(
    reply,
  );
  const envelope = resource(raw, 'messages');
  const window = pageWindow(raw.window);
  const base = {
    ...envelope,
    sessionId: id(raw.sessionId),
    window,
    ...present({ resetReason: optional(raw.resetReason, (reason) => oneOf(reason, ['anchor_stale'])) }),
  };
  const { aux, owner } = envelope;
  // Global facts must name this session as the active one. If they come without an active session,
  // the comparison is with undefined and the reply is refused.
  if (aux.global !== undefined && aux.active?.sessionId !== base.sessionId) refuse();
  switch (raw.status) {
    // An unchanged reply may carry neither content nor a reset reason, so a contradictory answer
    // is not taken as news of no change.
    case 'notModified':
      absent(raw.page, raw.changes, raw.resetReason);
      return { ...base, status: raw.status };
    case 'snapshot':
    case 'reset':
      return { ...base, status: raw.status, page: historyPage(raw.page, owner, window) };
    case 'diff':
      absent(raw.resetReason);
      return { ...base, status: raw.status, baseVersion: token(raw.baseVersion), changes: messageChanges(raw.changes, owner, window) };
    default:
      return refuse();
  }
}
