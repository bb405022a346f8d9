// What was read of a session to find a picture that one of its texts names by a path on the computer: who registered which image,
// and nothing of what was said.
import { fieldsOf, isName, listOf, textOr, type JsonRecord } from '../../../../../lib/json';
import { readMessage, readToolRecord } from './projection/read-records';
import { isRegisteredImage, registeredImages } from './projection/registered-image';
import type { Message, MessagePart, RegisteredImage, ToolRecord } from './projection/session-records';
import { buildImageScopes, imageScopeKey, resolveRegisteredImage, type ImageScope } from './rows/image-scope';

/** A picture as a text of the session names it. */
export interface PictureReference {
  readonly messageId: string;
  readonly partId?: string | undefined;
  readonly href: string;
  /** Where relative paths begin. */
  readonly workspace: string;
}

type Call = Pick<ToolRecord, 'status' | 'images'>;

export interface PictureHistory {
  readonly messages: readonly Message[];
  readonly tools: ReadonlyMap<string, Call>;
  readonly scopes: ReadonlyMap<string, ImageScope>;
  /** Of the next older page; nothing at the session's beginning. */
  readonly cursor: string | undefined;
  readonly isLoaded: boolean;
  /** Changes when the computer has rebuilt the session. */
  readonly view: string;
}

export const NO_HISTORY: PictureHistory = {
  messages: [],
  tools: new Map(),
  scopes: new Map(),
  cursor: undefined,
  isLoaded: false,
  view: '',
};

const thinPart = ({ id, kind, toolCallId, image, attachment }: MessagePart): MessagePart => ({
  id,
  kind,
  ...(toolCallId === undefined ? {} : { toolCallId }),
  ...(isRegisteredImage(image) ? { image } : {}),
  ...(isRegisteredImage(attachment) ? { attachment } : {}),
});

function thinMessage(value: unknown): readonly Message[] {
  const message = readMessage(value);
  if (message === undefined) return [];
  const { id, sessionId, role, createdAt, developer = false, parts } = message;
  return [{ id, sessionId, role, createdAt, developer, parts: parts.map(thinPart) }];
}

function viewOf(page: JsonRecord): string {
  const { boot, epoch } = fieldsOf(page['view']);
  return boot === undefined && epoch === undefined ? '' : JSON.stringify([boot, epoch]);
}

/** `isNewest`: read without a cursor. */
export function withPage(known: PictureHistory, page: JsonRecord, isNewest: boolean): PictureHistory {
  const view = viewOf(page);
  const before = known.view !== '' && view !== '' && known.view !== view ? NO_HISTORY : known;
  const fresh = listOf(page['messages']).flatMap(thinMessage);
  const ids = new Set(fresh.map(({ id }) => id));
  const meets = before.messages.findIndex(({ id }) => ids.has(id));
  const isAfter = isNewest && before.isLoaded;
  // A newest page that meets nothing known leaves a gap: what lies behind it is read anew.
  const isApart = isAfter && meets < 0;
  const messages = isAfter
    ? [...before.messages.slice(0, Math.max(0, meets)), ...fresh]
    : [...fresh, ...before.messages.filter(({ id }) => !ids.has(id))];
  const tools = new Map(isApart ? [] : before.tools);
  for (const one of listOf(page['tools'])) {
    const call = readToolRecord(one);
    if (call !== undefined) tools.set(call.toolCallId, { ...statusOf(call), images: registeredImages(call.images) });
  }
  const cursor = textOr(page['nextCursor'], '') || undefined;
  return {
    messages,
    tools,
    scopes: buildImageScopes(messages, (id) => tools.get(id)),
    cursor: isAfter && meets > 0 ? before.cursor : cursor,
    isLoaded: true,
    view: view || before.view,
  };
}

const statusOf = ({ status }: ToolRecord) => (isName(status) ? { status } : {});

/** Whether the message is among those that were read. */
export const holdsMessage = ({ scopes }: PictureHistory, { messageId }: PictureReference): boolean => scopes.has(imageScopeKey(messageId));

export const pictureIn = (
  { scopes }: PictureHistory,
  { messageId, partId, href, workspace }: PictureReference,
): RegisteredImage | undefined => resolveRegisteredImage(scopes.get(imageScopeKey(messageId, partId)), href, workspace);
