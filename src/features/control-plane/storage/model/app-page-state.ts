// What a mini app may leave behind of the page that the user was on.
import { isRecord, parseJson } from '../../../../../lib/json';
import type { JsonRecord } from '../../../../../lib/json';
import { sha256HexOfText } from '../../../../../lib/sha256';
import { type AppNavigation, smallJson } from '../../../../../shared/app-pages/app-navigation';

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
  const copy = isRecord(value) ? parseJson(smallJson(value)) : null;
  return isRecord(copy) ? copy : null;
}
