import type { NativeProofs } from './port';

/** No build has the system side yet; every reader falls back to the script's own clock. */
export const nativeProofs: NativeProofs | null = null;
