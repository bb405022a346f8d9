// The engine's view of one session: its messages with their versions, and what is running.
import { present, type JsonRecord, type Unchecked } from '../../../lib/json';
import { sameFact } from '../../../lib/same-fact';
import { anyText, distinct, each, fields, finite, flag, id, ids, json, list, oneOf, optional, refuse, text, token, whole } from './fields';

/** Fields beyond the named ones come along unchanged; whoever reads them checks them. */
export interface MobilePart {
  readonly id: string;
  readonly kind: string;
  readonly text?: string;
  readonly [field: string]: unknown;
}

export interface MobileMessage {
  readonly id: string;
  readonly role: string;
  readonly createdAt: number;
  readonly parts: readonly MobilePart[];
  readonly previousMessageId?: string;
  readonly [field: string]: unknown;
}

/**
 * In a history page the message is the same object as the one in the page's list; in a diff each
 * item brings its own.
 */
export interface MobileViewItem {
  readonly ordinal: number;
  readonly contentVersion: number;
  readonly streaming: boolean;
  readonly message: MobileMessage;
}

export interface ViewQueueEntry {
  readonly messageId: string;
  readonly text: string;
  readonly timestamp: number;
  readonly queue: string;
  readonly [field: string]: unknown;
}

/**
 * The one source of the states: the type of a receipt derives from it and receipts checks against
 * it, so a state added here is accepted and typed at once.
 */
export const RECEIPT_STATES = ['queued', 'admitted', 'removed', 'lost'] as const;

export interface RequestReceipt {
  readonly state: (typeof RECEIPT_STATES)[number];
  readonly execution?: 'confirmed' | 'unconfirmed';
  readonly messageId?: string;
  readonly clientRequestId?: string;
  readonly localCompleted?: boolean;
  readonly [field: string]: unknown;
}

interface MobileRange {
  readonly from: number;
  readonly to: number;
  readonly total: number;
}

export interface MobileTerminal {
  readonly revision: number;
  readonly reason: 'completed' | 'error' | 'aborted';
  readonly at: number;
}

/** A view without its messages. */
export interface MobileViewHead {
  readonly version: 1;
  readonly kind: 'snapshot' | 'change';
  readonly boot: string;
  readonly epoch: string;
  readonly revision: number;
  readonly busy: boolean;
  readonly queue: readonly ViewQueueEntry[];
  readonly receipts: Readonly<Record<string, RequestReceipt>>;
  readonly prevRevision?: number;
  readonly removed?: readonly string[];
  readonly turnStartedAt?: number | null;
  readonly range?: MobileRange;
  readonly terminal?: MobileTerminal;
  readonly [field: string]: unknown;
}

export interface MobileView extends MobileViewHead {
  readonly items: readonly MobileViewItem[];
}

/**
 * Answers nothing because each only needs the refusal; the part itself stays in its message
 * untouched. Its text may be missing or empty, but the id and kind must have at least one
 * character.
 */
function part(value: unknown): void {
  const raw = fields<MobilePart>(value);
  text(raw.id, 512);
  text(raw.kind, 64);
  optional(raw.text, anyText);
}

/**
 * Checks in place and answers the very object it was given, with its parts and unknown fields.
 * Nothing is copied, so a change made to the result would also change the raw reply.
 */
export function message(value: unknown): MobileMessage {
  const raw = fields<MobileMessage>(value);
  id(raw.id);
  text(raw.role, 64);
  finite(raw.createdAt);
  each(raw.parts, part);
  optional(raw.previousMessageId, id);
  return value as MobileMessage;
}

/** With `known`, the message must say the same as that one, which then stands for both. */
export function viewItem(value: unknown, known?: MobileMessage): MobileViewItem {
  const raw = fields<MobileViewItem>(value);
  // The comparison replaces a second check: known has already passed message, and a message that
  // says the same in every field needs no check of its own. The order of fields may differ.
  if (known !== undefined && !sameFact(raw.message, known)) refuse();
  return {
    ordinal: whole(raw.ordinal),
    contentVersion: whole(raw.contentVersion),
    streaming: flag(raw.streaming),
    message: known ?? message(raw.message),
  };
}

/**
 * The key by which items are told apart, both in viewItems and where changes are held against
 * removals.
 */
export const messageIdOf = (item: MobileViewItem) => item.message.id;

function queueEntry(value: unknown): ViewQueueEntry {
  const raw = fields<ViewQueueEntry>(value);
  id(raw.messageId);
  anyText(raw.text);
  finite(raw.timestamp);
  text(raw.queue, 64);
  return value as ViewQueueEntry;
}

/**
 * The keys are checked as well as the entries: each must be an id of 1 to 256 characters. The map
 * itself is answered as it came, and an empty one is accepted.
 */
function receipts(value: unknown): MobileViewHead['receipts'] {
  for (const [key, entry] of Object.entries(json(value))) {
    const raw = fields<RequestReceipt>(entry);
    id(key);
    oneOf(raw.state, RECEIPT_STATES);
    optional(raw.execution, (execution) => oneOf(execution, ['confirmed', 'unconfirmed']));
    optional(raw.messageId, id);
    optional(raw.clientRequestId, id);
    optional(raw.localCompleted, flag);
  }
  return value as MobileViewHead['receipts'];
}

function range(value: unknown): MobileRange {
  const raw = fields<MobileRange>(value);
  const from = whole(raw.from);
  const to = whole(raw.to);
  // An equal from and to is an empty stretch and passes, while from 7 with to 5 is refused. The
  // result is built anew with just three fields, which fitted relies on: sameFact would see any
  // further field as a difference.
  return to < from ? refuse() : { from, to, total: whole(raw.total) };
}

/**
 * Built anew from the three named fields, so unknown ones do not come along.
 */
function terminal(value: unknown): MobileTerminal {
  const raw = fields<MobileTerminal>(value);
  return { revision: whole(raw.revision), reason: oneOf(raw.reason, ['completed', 'error', 'aborted']), at: finite(raw.at) };
}

/** Checks everything of a view but its messages. */
export function viewHead(value: unknown): MobileViewHead {
  const raw: Unchecked<MobileViewHead> = fields<MobileViewHead>(value);
  // The version is settled before any other field is read, since the rules below hold for version
  // 1 alone.
  if (raw.version !== 1) refuse();
  // The spread comes first so that checked values replace raw ones and unknown fields pass
  // through. That includes items if the view has them, which callers must replace or refuse. For
  // turnStartedAt null is a value of its own and stays apart from an absent field.
  return {
    ...(value as JsonRecord),
    version: 1,
    kind: oneOf(raw.kind, ['snapshot', 'change']),
    boot: token(raw.boot),
    epoch: text(raw.epoch, 1024),
    revision: whole(raw.revision),
    busy: flag(raw.busy),
    queue: list(raw.queue, queueEntry),
    receipts: receipts(raw.receipts),
    ...present({
      prevRevision: optional(raw.prevRevision, whole),
      removed: optional(raw.removed, (entries) => ids(entries)),
      turnStartedAt: optional(raw.turnStartedAt, (at) => (at === null ? null : finite(at))),
      range: optional(raw.range, range),
      terminal: optional(raw.terminal, terminal),
    }),
  };
}

/**
 * For items without a separate list of messages: no known message is given, so each one is checked
 * in full. More than 200 items, or two items with the same message id, refuse the whole reply.
 */
export function viewItems(value: unknown): readonly MobileViewItem[] {
  return distinct(
    list(value, (item) => viewItem(item), 200),
    messageIdOf,
  );
}
