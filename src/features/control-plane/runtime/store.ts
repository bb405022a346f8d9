// What screens know of the core: the state, as a hook, and the actions in it. The first import builds and starts the core.
import { createDefaultRuntimeDeps } from './default-dependencies';
import { createDefaultRuntimeHost } from './host';

const host = createDefaultRuntimeHost(createDefaultRuntimeDeps);
host.start();

export const useOrvoStore = host.store;
