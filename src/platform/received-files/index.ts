import { clearSharedPayloads, getResolvedSharedPayloadsAsync, getSharedPayloads } from 'expo-sharing';
import { files } from '../files';
import type { ReceivedFiles } from './port';

/** A file has an address. By its kind the package takes a table or a page for a text that somebody shared. */
const isFile = ({ value }: { readonly value: string }) => /^(content|file):\/\//.test(value);

/** Android answers nothing for a delivery in which one address may no longer be read, as after a restart of the phone. */
const unread = { contentUri: null, contentMimeType: null, originalName: null };

export const receivedFiles: ReceivedFiles = {
  isWaiting: () => getSharedPayloads().some(isFile),
  async take() {
    const shared = getSharedPayloads();
    // A shared link would be asked for over the network.
    if (!shared.every(isFile)) return [];
    const read = await getResolvedSharedPayloadsAsync().catch(() => shared.map((file) => ({ ...file, ...unread })));
    return read.map(({ value, contentUri, contentMimeType, mimeType, originalName }) => {
      const uri = contentUri ?? '';
      // A copy that failed is answered like any other.
      const info = uri.startsWith('file:') ? files.info(uri) : null;
      return { uri, from: value, name: originalName ?? '', mime: contentMimeType ?? mimeType ?? '', size: info?.size ?? null };
    });
  },
  clear: clearSharedPayloads,
};
