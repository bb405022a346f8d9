// Which stretch of a session's messages a read gets, and what comes with them.
import type { JsonRecord } from '../../../lib/json';
import type { MobileWindow } from '../../../shared/agent-contract/mobile-sync/envelope';
import type { MobileHistoryPage } from '../../../shared/agent-contract/mobile-sync/messages';
import type { MobileViewHead, MobileViewItem } from '../../../shared/agent-contract/mobile-sync/view';
import type { Session } from './session';

/**
 * Cuts a session's messages into stretches and builds the page around one. stretchOf picks the
 * items and describes them as a window of ordinals; extrasOf and viewHeadOf use that window to
 * choose the tools, subagents and marks that belong to it, and the cursor for the page before.
 * pageOf joins them all. Nothing here changes the session, so one record gives a page whose parts
 * agree.
 */
export interface Stretch {
  readonly window: MobileWindow;
  readonly items: readonly MobileViewItem[];
  /** The wanted anchor is gone. */
  readonly stale: boolean;
}

/** The last messages, or those from an anchor on; `before` is the ordinal that an older page ends at. */
export function stretchOf(session: Session, limit: number, options: { readonly anchor?: string; readonly before?: number } = {}): Stretch {
  const { items } = session;
  // One past the last ordinal, not a count of items: removed messages leave gaps.
  const total = (items.at(-1)?.ordinal ?? -1) + 1;
  const anchored = options.anchor === undefined ? -1 : items.findIndex(({ message }) => message.id === options.anchor);
  const end = options.before === undefined ? items.length : items.findIndex(({ ordinal }) => ordinal >= (options.before ?? 0));
  // A found anchor wins over `before` and reads forward; otherwise the stretch ends at `to`. With
  // ordinals 0 to 119 and a limit of 50 the first page is 70 to 119, before-70 gives 20 to 69, and
  // before-20 gives 0 to 19.
  const to = anchored >= 0 ? Math.min(items.length, anchored + limit) : end < 0 ? items.length : end;
  // Without the 0 as lower bound a short history would give a negative start, which slice counts
  // from the end.
  const chosen = items.slice(anchored >= 0 ? anchored : Math.max(0, to - limit), to);
  return {
    items: chosen,
    stale: options.anchor !== undefined && anchored < 0,
    window: {
      from: chosen[0]?.ordinal ?? total,
      to: to === items.length ? total : (chosen.at(-1)?.ordinal ?? 0) + 1,
      total,
      limit,
      anchor: anchored >= 0 ? (options.anchor ?? null) : null,
    },
  };
}

/**
 * Empty or absent values are left out and not sent as null, so a reader must take a missing field
 * as none.
 */
export function viewHeadOf(session: Session, boot: string, { from, to, total }: MobileWindow): MobileViewHead {
  const { epoch, revision, busy, queue, receipts, turnStartedAt, terminal, removed } = session;
  return {
    version: 1,
    kind: 'snapshot',
    boot,
    epoch,
    revision,
    busy,
    queue,
    receipts,
    range: { from, to, total },
    ...(removed.length === 0 ? {} : { removed }),
    ...(turnStartedAt === null ? {} : { turnStartedAt }),
    ...(terminal === undefined ? {} : { terminal }),
  };
}

/** What a page says besides its messages. */
export function extrasOf(session: Session, { items, window }: Stretch): JsonRecord & { readonly busy: boolean } {
  const shown = new Set(items.map(({ message }) => message.id));
  const tools = session.tools.filter(({ messageId }) => shown.has(messageId));
  // A subagent is shown only with the call that started it, so it follows its message from page to
  // page.
  const calls = new Set(tools.map(({ toolCallId }) => toolCallId));
  // The first page also takes marks older than its first message, which no other page would show.
  const since = window.from === 0 ? -Infinity : (items[0]?.message.createdAt ?? 0);
  // Marks up to the next message's time belong to this stretch, and the newest page has no upper
  // end. An entry without a usable ts fails both comparisons and is left out.
  const until = session.items.find(({ ordinal }) => ordinal >= window.to)?.message.createdAt ?? Infinity;
  return {
    busy: session.busy,
    ...(session.turnStartedAt === null ? {} : { turnStartedAt: session.turnStartedAt }),
    ...(window.from === 0 || items.length === 0 ? {} : { nextCursor: `before-${window.from}` }),
    tools,
    subagents: session.subagents.filter(({ parentToolCallId }) => calls.has(parentToolCallId)),
    ...Object.fromEntries(
      Object.entries(session.marks).map(([name, entries]) => [
        name,
        entries.filter(({ ts }) => Number(ts) >= since && Number(ts) <= until),
      ]),
    ),
  };
}

export function pageOf(session: Session, boot: string, stretch: Stretch): MobileHistoryPage {
  return {
    messages: stretch.items.map(({ message }) => message),
    ...extrasOf(session, stretch),
    view: { ...viewHeadOf(session, boot, stretch.window), items: stretch.items },
  };
}
