// Which images a text of the session may mean when it names one by its path on the computer: those that the session had
// registered up to that text.
import { sha256Base64Url } from '../../../../../../lib/sha256';
import { isRegisteredImage, registeredImages } from '../projection/registered-image';
import type { Message, MessagePart, RegisteredImage, ToolRecord } from '../projection/session-records';

/** One source more than `earlier`, so that scopes share what came before. Scopes with equal keys hold the same sources. */
export interface ImageScope {
  /** A digest of all sources; the empty text when there are none. */
  readonly key: string;
  /** How many images it holds. */
  readonly images: number;
  /** An image, or the id of a tool call that may still register one. */
  readonly newest?: RegisteredImage | string;
  readonly earlier?: ImageScope;
}

export const EMPTY_IMAGE_SCOPE: ImageScope = { key: '', images: 0 };

type ToolLookup = (toolCallId: string) => Pick<ToolRecord, 'status' | 'images'> | undefined;

function withSource(earlier: ImageScope, newest: RegisteredImage | string, occurrenceId = ''): ImageScope {
  const source =
    typeof newest === 'string'
      ? `?${newest}`
      : JSON.stringify([occurrenceId, newest.sha256, newest.path, newest.sourcePath ?? null, newest.name, newest.viewEvidence ?? null]);
  return {
    key: sha256Base64Url(earlier.key + source),
    images: earlier.images + (typeof newest === 'string' ? 0 : 1),
    newest,
    earlier,
  };
}

export interface MessageImageScopes {
  /** What the message as a whole may name: all earlier images and those that came with it. */
  readonly whole: ImageScope;
  /** One for each part: a tool call's images are seen by the parts after it. */
  readonly parts: readonly ImageScope[];
  readonly after: ImageScope;
}

const isFile = ({ kind }: MessagePart) => kind === 'image' || kind === 'attachment';

export function messageImageScopes(message: Message, before: ImageScope, toolOf: ToolLookup): MessageImageScopes {
  let scope = before;
  for (const { id, kind, image, attachment } of message.parts.filter(isFile)) {
    const file = kind === 'image' ? image : attachment;
    if (isRegisteredImage(file)) scope = withSource(scope, file, `${message.id}/${id}`);
  }
  const whole = scope;
  const parts = message.parts.map(({ kind, toolCallId }) => {
    const own = scope;
    if (kind !== 'tool' || toolCallId === undefined) return own;
    const call = toolOf(toolCallId);
    const images = registeredImages(call?.images);
    if (images.length > 0)
      for (const [index, image] of images.entries()) scope = withSource(scope, image, `${message.id}/${toolCallId}/${index}`);
    else if (call?.status !== 'success') scope = withSource(scope, toolCallId);
    return own;
  });
  return { whole, parts, after: scope };
}

export function imageScopeKey(messageId: string, partId = '*'): string {
  return JSON.stringify([messageId, partId]);
}

/** The scopes of all messages and their parts, the messages being in the order of the session. */
export function buildImageScopes(messages: readonly Message[], toolOf: ToolLookup): ReadonlyMap<string, ImageScope> {
  const scopes = new Map<string, ImageScope>();
  let scope = EMPTY_IMAGE_SCOPE;
  for (const message of messages) {
    if (message.developer === true) continue;
    const { whole, parts, after } = messageImageScopes(message, scope, toolOf);
    scopes.set(imageScopeKey(message.id), whole);
    message.parts.forEach((part, index) => {
      scopes.set(imageScopeKey(message.id, part.id), parts[index] ?? whole);
    });
    scope = after;
  }
  return scopes;
}

/** Whether a reference names a file of the computer instead of an address. */
export function isLocalImageReference(reference: string): boolean {
  if (/^(?:file:|[a-z]:[\\/])/i.test(reference)) return true;
  return !/^[a-z][a-z0-9+.-]*:/i.test(reference);
}

/** The one form that different spellings of a path have in common; undefined for a relative path without a base. */
function normalPath(path: string, base = ''): string | undefined {
  const slashed = path.replace(/^file:\/\//i, '').replace(/\\/g, '/');
  const withDrive = (text: string) => text.replace(/^[a-z]:(?=\/)/, (drive) => drive.toUpperCase());
  let full = withDrive(slashed.replace(/^\/(?=[a-z]:\/)/i, ''));
  if (!/^(?:[A-Z]:)?\//.test(full)) {
    if (base === '') return undefined;
    full = withDrive(`${base.replace(/\\/g, '/').replace(/\/$/, '')}/${full}`);
  }
  const root = /^\/{0,2}/.exec(full)?.[0] ?? '';
  const segments: string[] = [];
  for (const segment of full.slice(root.length).split('/')) {
    if (segment === '' || segment === '.') continue;
    if (segment !== '..') segments.push(segment);
    else if (!/^[a-z]:$/i.test(segments.at(-1) ?? '')) segments.pop();
  }
  return root + segments.join('/');
}

function decoded(reference: string): string {
  try {
    return decodeURIComponent(reference);
  } catch {
    return reference;
  }
}

/** The image that a text means by `reference`; `base` is the folder that relative paths start from. */
export function resolveRegisteredImage(scope: ImageScope | undefined, reference: string, base = ''): RegisteredImage | undefined {
  if (!isLocalImageReference(reference)) return undefined;
  const path = normalPath(decoded(reference.trim()), base);
  if (path === undefined) return undefined;
  for (let at = scope; at !== undefined; at = at.earlier)
    if (typeof at.newest === 'object' && normalPath(at.newest.path) === path) return at.newest;
  for (let at = scope; at?.newest !== undefined; at = at.earlier) {
    // The call may yet register the very image that is meant, so an older one must not stand in for it.
    if (typeof at.newest === 'string') return undefined;
    if (at.newest.sourcePath !== undefined && normalPath(at.newest.sourcePath) === path) return at.newest;
  }
  return undefined;
}
