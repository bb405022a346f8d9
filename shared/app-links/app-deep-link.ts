// Links to mini apps: "orvo-app://", the app's id, and perhaps an action with parameters. Two links that mean the same have the
// same canonical form. The pages of the apps run this, too, on phones of any age.
import { isText } from '../../lib/json';
import { validAppId } from './app-id';

export interface AppDeepLink {
  readonly appId: string;
  readonly action: string | null;
  readonly params: Readonly<Record<string, string>>;
  /** Canonical. */
  readonly href: string;
}

/** What a link asks of an app's page, for the very package that declares it. A handler gets it like this on the desktop, too. */
export interface AppLinkDelivery {
  readonly version: 1;
  readonly id: string;
  readonly appId: string;
  readonly action: string;
  readonly params: AppDeepLink['params'];
  readonly href: string;
  readonly createdAt: number;
  readonly expiresAt: number;
  readonly packageVersion: string;
  readonly packageHash: string | null;
}

const MAX_LINK = 16_384;
const MAX_PARAMS = 64;

const LINK = /^orvo-app:\/\/([^/?#]+)(?:\/([^?#]*))?(?:\?([^#]*))?$/i;
// oxlint-disable-next-line no-control-regex
export const CONTROL = /[\0-\x1f\x7f]/;
const forbiddenNames: readonly string[] = ['__proto__', 'prototype', 'constructor'];

export const isActionName = (action: unknown): action is string =>
  isText(action) &&
  action.length <= 512 &&
  !CONTROL.test(action) &&
  !/[\\?#]/.test(action) &&
  action.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..' && segment.trim() === segment);
export const isParamName = (name: string): boolean =>
  name !== '' && name.length <= 128 && !CONTROL.test(name) && !forbiddenNames.includes(name);
export const isParamValue = (value: unknown): value is string => isText(value) && value.length <= 4096 && !value.includes('\0');

/** Percent-encodes all but letters, digits, "-", "_", "." and "~". */
const encode = (part: string) =>
  encodeURIComponent(part).replace(/[!'()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`);

/** For whoever writes an app: the sentences stand in its log. */
export function demand(holds: boolean, sentence: string): asserts holds {
  if (!holds) throw new Error(sentence);
}

/** The canonical link. */
export function buildAppDeepLink(appId: string, action: string | null = null, params: Readonly<Record<string, string>> = {}): string {
  demand(validAppId(appId), 'Invalid application id');
  demand(action === null || isActionName(action), 'Invalid application action');
  const names = Object.keys(params).sort();
  demand(names.length <= (action === null ? 0 : MAX_PARAMS), 'Invalid application parameters');
  const query = names.map((name) => {
    const value = params[name];
    demand(isParamName(name) && isParamValue(value), 'Invalid application parameter');
    return `${encode(name)}=${encode(value)}`;
  });
  const path = action === null ? '' : `/${action.split('/').map(encode).join('/')}`;
  const link = `orvo-app://${appId}${path}${query.length === 0 ? '' : `?${query.join('&')}`}`;
  demand(link.length <= MAX_LINK, 'Application link is too long');
  return link;
}

/** Null for every text that is no valid link. */
export function parseAppDeepLink(text: unknown): AppDeepLink | null {
  if (!isText(text) || text.length > MAX_LINK || /\s/.test(text) || CONTROL.test(text)) return null;
  const [, appId = '', path = '', query] = LINK.exec(text) ?? [];
  try {
    const segments = path === '' ? [] : path.split('/').map(decodeURIComponent);
    if (segments.some((segment) => /[/\\]/.test(segment))) return null;
    const action = segments.length === 0 ? null : segments.join('/');
    if (query !== undefined && action === null) return null;
    const params = paramsOf(query ?? '');
    return params && { appId, action, params, href: buildAppDeepLink(appId, action, params) };
  } catch {
    return null;
  }
}

function paramsOf(query: string): Readonly<Record<string, string>> | null {
  const params = Object.create(null) as Record<string, string>;
  for (const part of query === '' ? [] : query.split('&')) {
    const [name = '', value = ''] = part.split(/=([^]*)/, 2).map((piece) => decodeURIComponent(piece.replace(/\+/g, ' ')));
    if (!isParamName(name) || name in params) return null;
    params[name] = value;
  }
  return params;
}

/** An app in a text: its name, which leads to it. */
export function appMarkdown(appId: string, name: string): string {
  return `[${name.replace(/[\\[\]]/g, '\\$&').replace(/[\r\n]/g, ' ')}](${buildAppDeepLink(appId)})`;
}
