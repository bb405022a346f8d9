// The computer's own copies of stretches of its sessions, as they were read last: a next read asks only for what has changed.
import { DEFAULT_WINDOW_LIMIT, type WindowRequest } from '../../../realtime/model/sync-cache/cache-window-key';
import type { CachedWindow } from '../../../realtime/model/sync-cache/materialize-window-reply';
import type { SessionProjection } from '../projection/session-projection';

const LARGEST_WINDOW = 200;

export function createSessionWindows(readProjection: (id: string) => SessionProjection | undefined) {
  const windows = new Map<string, CachedWindow>();
  const requests = new Map<string, WindowRequest>();

  return {
    windowOf: (geometryKey: string) => windows.get(geometryKey),
    keepWindow(window: CachedWindow) {
      windows.set(window.geometryKey, window);
    },
    /** Their saved copies must not be given up for room while their sessions are in use. */
    protectedWindows: () => Array.from(windows.values(), ({ sessionId, geometryKey }) => ({ sessionId, geometryKey })),

    /** The stretch that is asked for: all that is shown, from the same message on until more is loaded. */
    primaryWindowRequest(id: string): WindowRequest {
      const { loadedHistoryPages: pages = 1, canonicalView: view } = readProjection(id) ?? {};
      const limit = Math.min(LARGEST_WINDOW, Math.max(1, pages) * DEFAULT_WINDOW_LIMIT);
      const before = requests.get(id);
      const isThere = before?.anchor === undefined || view?.items.has(before.anchor) === true;
      if (before?.limit === limit && isThere) return before;
      const items = pages > 1 && view?.ready === true ? [...view.items.values()] : [];
      const [first, ...rest] = items;
      const oldest = first && rest.reduce((least, item) => (item.ordinal < least.ordinal ? item : least), first);
      const request = { limit, ...(oldest === undefined ? {} : { anchor: oldest.message.id }) };
      requests.set(id, request);
      return request;
    },
    /** An older page was loaded: the stretch begins there from now on. */
    invalidatePrimaryRequest(id: string) {
      requests.delete(id);
    },

    evictSession(id: string) {
      requests.delete(id);
      for (const [key, { sessionId }] of windows) if (sessionId === id) windows.delete(key);
    },
    clearWindows() {
      windows.clear();
      requests.clear();
    },
  };
}
