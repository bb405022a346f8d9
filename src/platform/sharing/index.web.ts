import { downloadFile } from '../files/download.web';
import type { Sharing } from './port';

/** In a browser a shared file is a downloaded one. */
export const sharing: Sharing = {
  isAvailable: () => Promise.resolve(true),
  async shareFile(uri, { mimeType }) {
    downloadFile(uri, mimeType);
  },
};
