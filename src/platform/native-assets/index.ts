import type { LoadNativeAssets } from './port';

/** No build has the system side yet; every caller goes on without it. */
export const loadOrvoAssetsNative: LoadNativeAssets = () => Promise.resolve(null);
