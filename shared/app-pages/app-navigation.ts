// The way through a mini app's pages that brought its user where he is, as its page keeps it and the phone saves it.
import { fieldsOf, isText, listOf } from '../../lib/json';
import { exceedsUtf8 } from '../../lib/utf8';

export interface AppNavigation {
  readonly version: 1;
  /** From the app's first page to the current one. */
  readonly paths: readonly string[];
}

const NAV_MAX = 32;
const MOST_BYTES = 8192;

/** Null for what is no JSON, or takes more room than a page gets for its state or its way. */
export function smallJson(value: unknown): string | null {
  try {
    const text = JSON.stringify(value) as string | undefined;
    return text === undefined || exceedsUtf8(text, MOST_BYTES) ? null : text;
  } catch {
    return null;
  }
}

/** The way when it is sound and ends on the current page. */
export function readAppNavigation(value: unknown, currentPath: string): AppNavigation | undefined {
  const { version, paths } = fieldsOf(value);
  const own = listOf(paths).filter(isText);
  const isSound =
    version === 1 &&
    own.length === listOf(paths).length &&
    own.length <= NAV_MAX &&
    own[own.length - 1] === currentPath &&
    own.every((path, at) => isPagePath(path) && path !== own[at - 1]);
  const way: AppNavigation = { version: 1, paths: own };
  return isSound && smallJson(way) !== null ? way : undefined;
}

export function isPagePath(path: unknown): path is string {
  if (!isText(path) || path === '' || path.startsWith('/') || path.includes('..')) return false;
  // Everything below the space is a control character.
  if (/[^ -\uffff]/.test(path)) return false;
  try {
    return encodeURIComponent(path) !== '';
  } catch {
    return false;
  }
}
