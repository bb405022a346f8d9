// The engine's own view of a session, and the phone's copy of it: which messages there are, in which order and version, what
// waits in the queue, and how every prompt fared.
//
//   empty ──snapshot──▶ ready ◀──snapshot (then the waiting changes)── needs sync
//                         └── a gap, a foreign key or a reset ──────────────▲
//
// A copy that needs a sync keeps showing what it has. An epoch that was left behind never comes back. A snapshot of an unexpected epoch
// may be a late one from before a restart, or the first one after it: it counts only when the next one is of the same epoch.
import { codedError } from '../../../../../../lib/coded-error';
import { setEntry } from '../../../../../../lib/growing-map';
import { fieldsOf, isNumber, isRecord, isText, isWhole, listOf, numberOr } from '../../../../../../lib/json';
import { sameFact } from '../../../../../../lib/same-fact';
import type { ViewQueueEntry, RequestReceipt, MobileTerminal } from '../../../../../../shared/agent-contract/mobile-sync/view';
import { readList, readMessage, readQueueEntry, readReceipt } from './read-records';
import type { Message, MessagePart } from './session-records';
import { jsonText } from './session-text';

export const VIEW_VERSION = 1;

/** One message of the engine about a view. Beyond these fields it is read with care, since nobody has checked it. */
export interface ViewInput {
  readonly version: typeof VIEW_VERSION;
  readonly boot: string;
  readonly epoch: string;
  readonly revision: number;
  readonly kind: 'snapshot' | 'change' | 'delta' | 'reset';
  readonly [field: string]: unknown;
}

export interface ViewItem {
  /** Its place among the messages. */
  readonly ordinal: number;
  readonly contentVersion: number;
  readonly streaming: boolean;
  readonly message: Message;
}

export interface CanonicalView {
  readonly boot: string;
  readonly epoch: string;
  readonly revision: number;
  readonly items: ReadonlyMap<string, ViewItem>;
  readonly queue: readonly ViewQueueEntry[];
  /** By the id of the prompt's message. */
  readonly receipts: ReadonlyMap<string, RequestReceipt>;
  readonly busy: boolean;
  /** A snapshot has been installed. */
  readonly ready: boolean;
  /** A snapshot must be fetched. */
  readonly needsSync: boolean;
  /** Keys of earlier epochs. */
  readonly retired: readonly string[];
  /** Changes and pieces of text that wait for what comes before them, and how long their JSON text would be without its first bracket. */
  readonly pending: readonly ViewInput[];
  readonly pendingLength: number;
  /** Messages that were removed or continued under a new id: they are never taken in again. */
  readonly tombstones: ReadonlySet<string>;
  readonly turnStartedAt?: number | null;
  readonly terminal?: MobileTerminal | undefined;
  /** The key whose snapshot the phone waits for. */
  readonly wanted?: string | undefined;
  /** The key of the last snapshot, when that was refused. */
  readonly refused?: string | undefined;
  /** The computer may have left the epoch unheard: the next snapshot counts, whatever its key. */
  readonly isDoubted?: boolean;
}

const PENDING_INPUTS = 256;
const PENDING_LENGTH = 4_194_304;
/** Nothing of an older one is on its way any more. */
const MOST_RETIRED = 32;

const KINDS: readonly unknown[] = ['snapshot', 'change', 'delta', 'reset'];

export function emptyView(): CanonicalView {
  return {
    boot: '',
    epoch: '',
    revision: 0,
    items: new Map(),
    queue: [],
    receipts: new Map(),
    busy: false,
    ready: false,
    needsSync: false,
    retired: [],
    pending: [],
    pendingLength: 0,
    tombstones: new Set(),
  };
}

export function isViewInput(value: unknown): value is ViewInput {
  if (!isRecord(value)) return false;
  const { version, boot, epoch, revision, kind } = value;
  return version === VIEW_VERSION && isText(boot) && isText(epoch) && isWhole(revision) && KINDS.includes(kind);
}

const keyOf = ({ boot, epoch }: Pick<ViewInput, 'boot' | 'epoch'>) => `${boot}/${epoch}`;

/** The copy as it stands when the phone has not listened for a while. */
export const doubtedView = (view: CanonicalView): CanonicalView => ({ ...view, isDoubted: true });

/** The copy has a gap; a snapshot of `key` closes it. Always a new object: while the gap is open, every input reminds the holder. */
function outOfSync(view: CanonicalView, key: string): CanonicalView {
  return { ...view, needsSync: true, ...(key === keyOf(view) ? undefined : { wanted: key }) };
}

function readItem(value: unknown): ViewItem | undefined {
  const message = isRecord(value) ? readMessage(value['message']) : undefined;
  if (!isRecord(value) || message === undefined) return undefined;
  const { ordinal, contentVersion, streaming } = value;
  if (!isNumber(ordinal) || !isNumber(contentVersion)) return undefined;
  return message === value['message'] && typeof streaming === 'boolean'
    ? (value as unknown as ViewItem)
    : { ordinal, contentVersion, streaming: streaming === true, message };
}

/** An input is looked at from several sides, and its items are read with care only once. */
const readItems = new WeakMap<ViewInput, readonly ViewItem[]>();

export function viewItemsOf(input: ViewInput): readonly ViewItem[] {
  const items = readItems.get(input) ?? readList(input['items'], readItem);
  readItems.set(input, items);
  return items;
}

export function orderedView({ items }: CanonicalView): readonly ViewItem[] {
  return [...items.values()].sort((a, b) => a.ordinal - b.ordinal);
}

/** Infinity of no items. */
export const oldestOf = (items: Iterable<ViewItem>): number =>
  Array.from(items).reduce((least, { ordinal }) => Math.min(least, ordinal), Infinity);

/** The copy holds one stretch of messages without a gap: what lies before one is loaded again when somebody looks that far back. */
function withoutGap(view: CanonicalView, input: ViewInput): CanonicalView {
  const { from } = fieldsOf(input['range']);
  const start = isNumber(from) ? from : oldestOf(viewItemsOf(input));
  const isJoined = view.items.size === 0 || start === Infinity || [...view.items.values()].some(({ ordinal }) => ordinal >= start - 1);
  return isJoined ? view : { ...view, items: new Map() };
}

/** The messages of the copy with those of the input, as far as they are newer. */
function mergeItems(base: CanonicalView, input: ViewInput) {
  const items = new Map(base.items);
  const oldest = input.kind === 'change' && items.size > 0 ? oldestOf(items.values()) : -Infinity;
  const tombstones = new Set(base.tombstones);
  const bury = (id: string) => {
    items.delete(id);
    tombstones.add(id);
  };
  for (const item of viewItemsOf(input)) {
    const { id, previousMessageId } = item.message;
    // Messages further back than the copy may change as well.
    if (tombstones.has(id) || (item.ordinal < oldest && !items.has(previousMessageId ?? id))) continue;
    if (previousMessageId !== undefined && previousMessageId !== id) bury(previousMessageId);
    const present = items.get(id);
    const isNewer =
      present === undefined ||
      item.contentVersion > present.contentVersion ||
      (item.contentVersion === present.contentVersion && !sameFact(item, present));
    if (isNewer) items.set(id, item);
  }
  return { items, tombstones, bury };
}

function install(view: CanonicalView, input: ViewInput, fresh: boolean): CanonicalView {
  const base = fresh ? emptyView() : input.kind === 'snapshot' ? withoutGap(view, input) : view;
  const inFull = fresh || input.revision >= base.revision;
  const { items, tombstones, bury } = mergeItems(base, input);
  const installed: CanonicalView = {
    ...base,
    boot: input.boot,
    epoch: input.epoch,
    revision: Math.max(base.revision, input.revision),
    items,
    tombstones,
    ready: true,
    needsSync: false,
    retired: fresh && view.epoch !== '' ? [...view.retired, keyOf(view)].slice(-MOST_RETIRED) : view.retired,
    pending: view.pending,
    pendingLength: view.pendingLength,
    wanted: undefined,
    refused: undefined,
    isDoubted: false,
  };
  if (!inFull) return installed;
  for (const id of listOf(input['removed'])) if (isText(id)) bury(id);
  const receipts = new Map(base.receipts);
  for (const [id, value] of Object.entries(fieldsOf(input['receipts']))) {
    const receipt = readReceipt(value);
    if (receipt !== undefined) receipts.set(id, receipt);
  }
  const busy = input['busy'] === true;
  return {
    ...installed,
    receipts,
    queue: readList(input['queue'], readQueueEntry).filter(({ messageId }) => (receipts.get(messageId)?.state ?? 'queued') === 'queued'),
    busy,
    turnStartedAt: busy ? numberOr(input['turnStartedAt'], null) : null,
    terminal: isRecord(input['terminal']) ? (input['terminal'] as unknown as MobileTerminal) : undefined,
  };
}

/** Keeps the input until a snapshot has brought what is missing before it. */
function holdBack(view: CanonicalView, input: ViewInput): CanonicalView {
  const pending = [...view.pending, input];
  const pendingLength = view.pendingLength + (jsonText(input)?.length ?? PENDING_LENGTH) + 1;
  const isTooMuch = pending.length > PENDING_INPUTS || pendingLength >= PENDING_LENGTH;
  return outOfSync({ ...view, ...(isTooMuch ? { pending: [], pendingLength: 0 } : { pending, pendingLength }) }, keyOf(input));
}

function reduceDelta(view: CanonicalView, input: ViewInput): CanonicalView {
  const key = keyOf(input);
  if (!view.ready || view.needsSync || key !== keyOf(view) || input.revision > view.revision) return holdBack(view, input);
  const { messageId, partId, partType, offset, delta, contentVersion } = input;
  const item = isText(messageId) ? view.items.get(messageId) : undefined;
  if (item === undefined || !isNumber(contentVersion) || contentVersion <= item.contentVersion) return view;
  if (!isText(partId) || !isText(partType) || !isText(delta) || !isWhole(offset)) return outOfSync(view, key);
  const { message } = item;
  const at = message.parts.findIndex(({ id }) => id === partId);
  const present = message.parts[at];
  const text = present?.text ?? '';
  const overlap = text.length - offset;
  if (overlap < 0) return outOfSync(view, key);
  const repeated = Math.min(overlap, delta.length);
  if (repeated > 0 && text.slice(offset, offset + repeated) !== delta.slice(0, repeated)) return outOfSync(view, key);
  const part: MessagePart = { ...present, id: partId, kind: partType, text: text + delta.slice(overlap) };
  const parts = [...message.parts];
  parts[at < 0 ? parts.length : at] = part;
  return { ...view, items: setEntry(view.items, message.id, { ...item, contentVersion, message: { ...message, parts } }) };
}

function reduceChange(view: CanonicalView, input: ViewInput): CanonicalView {
  const key = keyOf(input);
  const isOwn = key === keyOf(view);
  if (isOwn && input.revision <= view.revision) return view;
  if (isOwn && view.ready && !view.needsSync && input['prevRevision'] === view.revision) return install(view, input, false);
  const waits = view.pending.some((other) => other.kind === 'change' && other.revision === input.revision && keyOf(other) === key);
  return waits ? outOfSync(view, key) : holdBack(view, input);
}

/** Whether the snapshot ends before the newest message: it says nothing of what has happened since. */
function isOlderPart({ range }: ViewInput): boolean {
  const { to, total } = fieldsOf(range);
  return isNumber(to) && isNumber(total) && to < total;
}

/** A snapshot that was asked for as such a part, also if it does not say so itself. */
export const asOlderPart = (input: ViewInput): ViewInput => (isOlderPart(input) ? input : { ...input, range: { to: 0, total: 1 } });

function reduceSnapshot(view: CanonicalView, input: ViewInput): CanonicalView {
  const key = keyOf(input);
  const own = view.ready ? keyOf(view) : key;
  // Within one run of its program the computer may have begun a new epoch unheard; a snapshot of another run may be an old one.
  const isOfThisRun = view.wanted === undefined && input.boot === view.boot;
  const isExpected = view.isDoubted === true || isOfThisRun || key === (view.wanted ?? own);
  if (!isExpected && key !== view.refused) return { ...view, needsSync: true, refused: key };
  if (view.ready && key === own && isOlderPart(input)) {
    const { items, tombstones } = mergeItems(view, input);
    return { ...view, items, tombstones, refused: undefined };
  }
  const installed = install(view, input, !view.ready || key !== keyOf(view));
  return (
    installed.pending
      // A piece of text belongs to the revision that it came after.
      .filter((held) => keyOf(held) === key && (held.revision > installed.revision || held.kind === 'delta'))
      .sort((a, b) => a.revision - b.revision)
      .reduce<CanonicalView>(reduceView, { ...installed, pending: [], pendingLength: 0 })
  );
}

/** The copy after one more input; the very same object when the input changes nothing. */
export function reduceView(view: CanonicalView, input: ViewInput): CanonicalView {
  const key = keyOf(input);
  if (view.retired.includes(key)) return view;
  switch (input.kind) {
    case 'snapshot':
      return reduceSnapshot(view, input);
    case 'change':
      return reduceChange(view, input);
    case 'delta':
      return reduceDelta(view, input);
    case 'reset':
      return key !== keyOf(view) || input.revision > view.revision ? { ...view, needsSync: true, wanted: key } : view;
  }
}

/**
 * What a session shows of a prompt. "settled": it is in the conversation, or was taken back. "waits": in a queue that ends with its
 * program. "absent": not among the messages that the phone has. "unseen": nothing can be told.
 */
export type PromptTrace = 'settled' | 'waits' | 'lost' | 'absent' | 'unseen';

export function promptTrace(
  view: CanonicalView | undefined,
  messageId: string | undefined,
  clientRequestId: string | undefined,
): PromptTrace {
  if (view?.ready !== true) return 'unseen';
  const byRequest = () =>
    clientRequestId === undefined ? undefined : [...view.receipts].find(([, receipt]) => receipt.clientRequestId === clientRequestId);
  const own = messageId === undefined ? undefined : view.receipts.get(messageId);
  const [id = '', receipt] = own === undefined ? (byRequest() ?? [messageId]) : [messageId, own];
  const message = view.items.get(id)?.message;
  const isOver = receipt?.localCompleted === true || receipt?.state === 'admitted' || receipt?.state === 'removed';
  if (isOver || (message !== undefined && message.queued !== true)) return 'settled';
  if (view.queue.some((entry) => entry.messageId === id)) return 'waits';
  if (receipt === undefined) return 'absent';
  return receipt.state === 'lost' ? 'lost' : 'unseen';
}

/** One snapshot out of the pages of one read; they must all be of the same epoch. */
export function mergeViewPages(pages: readonly ViewInput[]): ViewInput | undefined {
  const [first] = pages;
  if (first === undefined) return undefined;
  if (pages.some((page) => keyOf(page) !== keyOf(first))) throw codedError('session view epoch changed during pagination');
  const items = new Map<string, ViewItem>();
  for (const item of pages.flatMap(viewItemsOf)) {
    const present = items.get(item.message.id);
    if (present === undefined || item.contentVersion >= present.contentVersion) items.set(item.message.id, item);
  }
  const base = pages.reduce((newest, page) => (page.revision > newest.revision ? page : newest), first);
  return { ...base, items: [...items.values()].sort((a, b) => a.ordinal - b.ordinal) };
}
