import { downloadFile } from '../sharing/download.web';
import type { PhotoLibrary } from './port';

/** A browser has none: pictures go where its downloads go. */
export const photoLibrary: PhotoLibrary = {
  mayAdd: () => Promise.resolve(true),
  add: downloadFile,
};
