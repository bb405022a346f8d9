import type { ReceivedFiles } from './port';

/** Nobody hands files to a page. */
export const receivedFiles: ReceivedFiles = {
  isWaiting: () => false,
  take: () => Promise.resolve([]),
  clear: () => undefined,
};
