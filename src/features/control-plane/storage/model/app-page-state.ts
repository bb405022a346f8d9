// What a mini app may leave behind of the page that the user was on, and when a record of it may be believed.
import { isRecord } from '../../../../../lib/json';
import type { JsonRecord } from '../../../../../lib/json';
import { sha256HexOfText } from '../../../../../lib/sha256';
import { utf8ByteLength } from '../../../../../lib/utf8';

const APP_PAGE_STATE_MAX_BYTES = 8192;
const MOST_PATHS = 32;

/** The way from the app's first page to the current one. */
interface AppNavigation {
  readonly version: 1;
  readonly paths: readonly string[];
}

export interface AppPageData {
  readonly pageId: string;
  /** When it was saved, by the wall clock. */
  readonly at: number;
  readonly path?: string;
  readonly pageState?: JsonRecord;
  readonly navigation?: AppNavigation;
}

/** Names the records of one mini app and owner. */
export function appDataStorageKey(appId: string, owner: string): string {
  return `app-owner-v1.${sha256HexOfText(JSON.stringify([appId, owner]))}`;
}

/** A copy that shares nothing with the page's own state; null for anything but an object within the budget. */
export function snapshotPageState(value: unknown): JsonRecord | null {
  if (!isRecord(value)) return null;
  try {
    const text = JSON.stringify(value);
    const copy: unknown = utf8ByteLength(text) > APP_PAGE_STATE_MAX_BYTES ? null : JSON.parse(text);
    return isRecord(copy) ? copy : null;
  } catch {
    return null;
  }
}

/** The navigation when it is sound and ends on the current page. */
export function readAppNavigation(value: unknown, currentPath: string): AppNavigation | undefined {
  const paths: unknown = isRecord(value) && value['version'] === 1 ? value['paths'] : undefined;
  if (!Array.isArray(paths) || paths.length > MOST_PATHS || paths.at(-1) !== currentPath) return undefined;
  if (!paths.every((path, at) => isPagePath(path) && path !== paths[at - 1])) return undefined;
  const navigation: AppNavigation = { version: 1, paths: [...paths] };
  return utf8ByteLength(JSON.stringify(navigation)) > APP_PAGE_STATE_MAX_BYTES ? undefined : navigation;
}

function isPagePath(path: unknown): path is string {
  if (typeof path !== 'string' || path === '' || path.startsWith('/') || path.includes('..')) return false;
  // Everything below the space is a control character.
  if (/[^ -\uffff]/.test(path)) return false;
  try {
    return encodeURIComponent(path) !== '';
  } catch {
    return false;
  }
}
