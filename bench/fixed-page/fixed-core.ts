// Takes the place of the core: a signed-in user's data is there at once, and nothing is read, saved or asked.
import { createAppViews } from '../../src/features/app-shell/app-view-pool';
import { createArrivals } from '../../src/features/control-plane/prompts/drafts/arrivals';
import type { AppCore } from '../../src/features/control-plane/runtime/app-core';
import { connectedTo, createSampleStore } from '../../tests/screens/sample-store';

const nothing = () => undefined;
const idle = new Proxy({}, { get: () => nothing });
const nobodyWaits = { data: { unreadCount: 0 }, savedAt: 0, stale: false, loading: false, error: null };

export const tryToStart = () =>
  ({
    store: createSampleStore({ ...connectedTo('pc'), connectionState: 'connecting', realtimeHealth: 'offline' }),
    appViews: createAppViews(),
    displayReadRepository: {
      subscribe: () => nothing,
      ownerVersion: () => ({ key: null }),
      peek: () => nobodyWaits,
      invalidations: () => 0,
      hydrate: () => Promise.resolve(),
      refresh: () => Promise.resolve(nobodyWaits),
    },
    sharedFiles: { listSharedFiles: () => Promise.resolve([]) },
    drafts: {
      openAutosave: () => idle,
      subscribeComposerDraft: nothing,
      loadComposerDraft: () => Promise.resolve(null),
      arrivals: createArrivals(),
    },
    diagnostics: { forensics: idle, telemetry: idle, traffic: idle },
  }) as unknown as AppCore;
