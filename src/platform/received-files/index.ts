import { clearSharedPayloads, getResolvedSharedPayloadsAsync, getSharedPayloads } from 'expo-sharing';
import { files } from '../files';
import type { ReceivedFiles } from './port';

/** A file has an address. By its kind the package takes a table or a page for a text that somebody shared. */
const isFile = ({ value }: { readonly value: string }) => /^(content|file):\/\//.test(value);

export const receivedFiles: ReceivedFiles = {
  isWaiting: () => getSharedPayloads().some(isFile),
  async take() {
    // A shared link would be asked for over the network.
    if (!getSharedPayloads().every(isFile)) return [];
    return (await getResolvedSharedPayloadsAsync()).map(({ value, contentUri, contentMimeType, mimeType, originalName }) => {
      const uri = contentUri ?? '';
      // A copy that failed is answered like any other.
      const info = uri.startsWith('file:') ? files.info(uri) : null;
      return { uri, from: value, name: originalName ?? '', mime: contentMimeType ?? mimeType ?? '', size: info?.size ?? null };
    });
  },
  clear: clearSharedPayloads,
};
