// A page of the computer's work history: previews of the newest messages, and per session the cursor to go on from.
import { CodedError } from '../../lib/coded-error';
import { isName, isRecord, isWhole, type JsonRecord, present } from '../../lib/json';
import { isNamedSha256, isSha256 } from '../../lib/sha256';

export const WORK_BATCH_PROFILE = 'mobile-work-batch-v1';

interface WorkBatchAttachment {
  /** 64 lower-case hexadecimal digits. */
  readonly assetId: string;
  readonly mime: string;
  readonly name?: string;
  readonly size?: number;
}

export interface WorkBatchMessage {
  readonly id: string;
  readonly ordinal: number;
  readonly preview: string;
  /**
   * Absent for any other sender, such as "tool"; the message itself stays.
   */
  readonly role?: 'user' | 'assistant';
  /**
   * Absent, not empty, when no part gives a usable attachment.
   */
  readonly attachments?: readonly WorkBatchAttachment[];
}

/** "sha256:" and 64 lower-case hexadecimal digits; a session without messages has no head. */
export interface WorkBatchCursor {
  readonly version: string;
  readonly head: string | null;
}

export interface WorkBatchSession {
  readonly sessionId: string;
  readonly title?: string;
  readonly directory?: string;
  /** The page replaces what the phone holds instead of adding to it. */
  readonly reset: boolean;
  readonly messages: readonly WorkBatchMessage[];
  readonly removed: readonly string[];
  readonly cursor: WorkBatchCursor;
}

export interface WorkBatch {
  readonly sessions: readonly WorkBatchSession[];
  /** Sessions that the computer does not deliver in this reply. */
  readonly unavailable: readonly string[];
  readonly more: boolean;
}

/**
 * Delivered and unavailable sessions share this limit.
 */
const MAX_SESSIONS = 20;

/**
 * The return type never lets the compiler narrow the checked values after each guard that ends
 * here.
 */
function refuse(): never {
  throw new CodedError('mobile_work_batch_shape');
}

/**
 * The limit is inclusive and an empty list passes. One element that is no record refuses the whole
 * reply, not just that element.
 */
function entries(value: unknown, limit: number): readonly JsonRecord[] {
  return Array.isArray(value) && value.length <= limit && value.every(isRecord) ? value : refuse();
}

const isFile = (part: JsonRecord) => part['kind'] === 'image' || part['kind'] === 'attachment';

/**
 * Puts the first file's label before all texts, so an unnamed image between "a" and "b" gives
 * "[图片] a b". Further files leave no trace here. The label counts towards the 256 characters, and
 * trimming last removes the space that stays behind a label without words.
 */
function preview(parts: readonly JsonRecord[]): string {
  const file = parts.find(isFile);
  const name = isName(file?.['name']) ? file['name'].slice(0, 80) : file?.['kind'] === 'image' ? '图片' : '文件';
  const words = parts.flatMap(({ kind, text }) => (kind === 'text' && typeof text === 'string' ? [text] : []));
  return `${file === undefined ? '' : `[${name}] `}${words.join(' ')}`.slice(0, 256).trim();
}

/**
 * A file without a usable id or type gives undefined, which costs the message this attachment but
 * not its place on the page.
 */
function attachment({ assetId, mime, name, size }: JsonRecord): WorkBatchAttachment | undefined {
  if (typeof mime !== 'string' || !isSha256(assetId)) return undefined;
  return {
    assetId,
    mime,
    ...present({
      name: typeof name === 'string' ? name.slice(0, 255) : undefined,
      size: isWhole(size) && size > 0 ? size : undefined,
    }),
  };
}

/**
 * Id and ordinal are indispensable and refuse the reply when wrong, while an unknown role or an
 * unusable file is merely left out.
 */
function message({ id, ordinal, role, parts }: JsonRecord): WorkBatchMessage {
  if (!isName(id) || !isWhole(ordinal)) refuse();
  const pieces = entries(parts, 128);
  // flatMap drops the empty list that stands in for an unusable attachment.
  const attachments = pieces.filter(isFile).flatMap((part) => attachment(part) ?? []);
  return {
    id,
    ordinal,
    preview: preview(pieces),
    ...present({
      role: role === 'user' || role === 'assistant' ? role : undefined,
      attachments: attachments.length > 0 ? attachments : undefined,
    }),
  };
}

/**
 * A title is cut to 256 characters, but a directory of 4096 or more is left out whole, because a
 * shortened path would name another place.
 */
function session({ sessionId, title, directory, reset, messages, removed, cursor }: JsonRecord): WorkBatchSession {
  if (!isName(sessionId) || typeof reset !== 'boolean' || !isRecord(cursor)) refuse();
  const { version, head } = cursor;
  // Null is the one value besides a digest that the head may have.
  if (!isNamedSha256(version) || (head !== null && !isNamedSha256(head))) refuse();
  if (!Array.isArray(removed) || removed.length > 100_000 || !removed.every(isName)) refuse();
  return {
    sessionId,
    ...present({
      title: typeof title === 'string' ? title.slice(0, 256) : undefined,
      directory: typeof directory === 'string' && directory.length < 4096 ? directory : undefined,
    }),
    reset,
    messages: entries(messages, 50).map(message),
    removed,
    cursor: { version, head },
  };
}

/**
 * A fault in any session or message throws, so a caller gets the whole page or nothing.
 */
export function decodeWorkBatch(reply: unknown): WorkBatch {
  if (!isRecord(reply)) refuse();
  const { profile, mode, more, unavailable = [] } = reply;
  if (profile !== WORK_BATCH_PROFILE || mode !== 'work' || typeof more !== 'boolean') refuse();
  const sessions = entries(reply['sessions'], MAX_SESSIONS).map(session);
  // The sessions have to be read first, since they decide how many unavailable ones may follow: 15
  // leave room for 5, and 20 leave room for none.
  const missing = entries(unavailable, MAX_SESSIONS - sessions.length).map(({ sessionId }) => (isName(sessionId) ? sessionId : refuse()));
  // The check for duplicates spans both lists, so a session cannot be delivered and unavailable at
  // once.
  const named = [...sessions.map(({ sessionId }) => sessionId), ...missing];
  if (new Set(named).size !== named.length) refuse();
  return { sessions, unavailable: missing, more };
}
