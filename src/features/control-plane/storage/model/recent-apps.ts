// The mini apps that were opened lately, newest first.
import { isRecord, listOf } from '../../../../../lib/json';

const RECENT_APPS_MAX = 10;

interface RecentApp {
  readonly id: string;
  /** By the wall clock. */
  readonly openedAt: number;
}

const newestFirst = (apps: readonly RecentApp[]): readonly RecentApp[] =>
  [...apps].sort((a, b) => b.openedAt - a.openedAt).slice(0, RECENT_APPS_MAX);

export function upsertRecentApp(apps: readonly RecentApp[], id: string, openedAt: number): readonly RecentApp[] {
  return newestFirst([{ id, openedAt }, ...apps.filter((app) => app.id !== id)]);
}

/** The sound items of a stored list; anything else holds none. */
export function decodeRecentApps(stored: unknown): readonly RecentApp[] {
  const items = listOf(stored);
  return newestFirst(items.filter(isRecentApp));
}

function isRecentApp(value: unknown): value is RecentApp {
  return isRecord(value) && typeof value['id'] === 'string' && value['id'] !== '' && typeof value['openedAt'] === 'number';
}
