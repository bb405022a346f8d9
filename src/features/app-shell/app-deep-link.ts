// Links to mini apps: "orvo-app://", the app's id, and perhaps an action with parameters. Two links that mean the same have the
// same canonical form.
import { codedError } from '../../../lib/coded-error';
import { isText } from '../../../lib/json';
import { validAppId } from '../../../shared/app-links/app-id';

interface AppDeepLink {
  readonly appId: string;
  readonly action: string | null;
  readonly params: Readonly<Record<string, string>>;
  /** Canonical. */
  readonly href: string;
}

const MAX_LINK = 16_384;
const MAX_PARAMS = 64;

const LINK = /^orvo-app:\/\/([^/?#]+)(?:\/([^?#]*))?(?:\?([^#]*))?$/i;
// oxlint-disable-next-line no-control-regex
const CONTROL = /[\0-\x1f\x7f]/;
const forbiddenNames: readonly string[] = ['__proto__', 'prototype', 'constructor'];

const isAction = (action: string) =>
  action.length <= 512 &&
  !CONTROL.test(action) &&
  !/[\\?#]/.test(action) &&
  action.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..' && segment.trim() === segment);
const isParamName = (name: string) => name !== '' && name.length <= 128 && !CONTROL.test(name) && !forbiddenNames.includes(name);
const isParamValue = (value: string) => value.length <= 4096 && !value.includes('\0');

/** Percent-encodes all but letters, digits, "-", "_", "." and "~". */
const encode = (part: string) =>
  encodeURIComponent(part).replace(/[!'()*]/g, (sign) => `%${sign.charCodeAt(0).toString(16).toUpperCase()}`);

function require(condition: boolean, code: string): void {
  if (!condition) throw codedError(code);
}

/** The canonical link. */
export function buildAppDeepLink(appId: string, action: string | null = null, params: Readonly<Record<string, string>> = {}): string {
  require(validAppId(appId), 'app_link_app_invalid');
  require(action === null || isAction(action), 'app_link_action_invalid');
  const names = Object.keys(params).sort();
  require(names.length <= (action === null ? 0 : MAX_PARAMS), 'app_link_params_invalid');
  const query = names.map((name) => {
    const value = params[name] ?? '';
    require(isParamName(name) && isParamValue(value), 'app_link_params_invalid');
    return `${encode(name)}=${encode(value)}`;
  });
  const path = action === null ? '' : `/${action.split('/').map(encode).join('/')}`;
  const link = `orvo-app://${appId}${path}${query.length === 0 ? '' : `?${query.join('&')}`}`;
  require(link.length <= MAX_LINK, 'app_link_too_long');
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
    const [name = '', value = ''] = part.split(/=(.*)/s, 2).map((piece) => decodeURIComponent(piece.replaceAll('+', ' ')));
    if (!isParamName(name) || name in params) return null;
    params[name] = value;
  }
  return params;
}

/** An app in a text: its name, which leads to it. */
export function appMarkdown(appId: string, name: string): string {
  if (!validAppId(appId)) throw new Error('Invalid application id');
  return `[${name.replace(/[\\[\]]/g, '\\$&').replace(/[\r\n]/g, ' ')}](orvo-app://${appId})`;
}
