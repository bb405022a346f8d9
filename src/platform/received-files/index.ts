import { clearSharedPayloads, getResolvedSharedPayloadsAsync, getSharedPayloads } from 'expo-sharing';
import { files } from '../files';
import type { ReceivedFiles } from './port';

const isFile = ({ shareType }: { readonly shareType: string }) => shareType !== 'text' && shareType !== 'url';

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
