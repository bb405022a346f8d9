import { downloadFile } from './download.web';
import type { Sharing } from './port';

/** In a browser a shared file is a downloaded one. */
export const sharing: Sharing = {
  isAvailable: () => Promise.resolve(true),
  share: (file) => downloadFile(file),
};
