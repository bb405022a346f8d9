import type { LoadNativeAssets } from './port';

/** No build has the system side yet; every caller goes on without it. */
export const nativeAssets: LoadNativeAssets = () => Promise.resolve(null);
