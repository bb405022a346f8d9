// Takes the place of the core: a signed-in user's data is there at once, and nothing is read, saved or asked.
import type { AppCore } from '../../src/features/control-plane/runtime/app-core';
import { connectedTo, createSampleStore } from '../../tests/screens/sample-store';

const nothing = () => undefined;
const idle = new Proxy({}, { get: () => nothing });

export const tryToStart = () =>
  ({
    store: createSampleStore({ ...connectedTo('pc'), connectionState: 'connecting', realtimeHealth: 'offline' }),
    drafts: { openAutosave: () => idle, subscribeComposerDraft: nothing, loadComposerDraft: () => Promise.resolve(null) },
    diagnostics: { forensics: idle, telemetry: idle, traffic: idle },
  }) as unknown as AppCore;
