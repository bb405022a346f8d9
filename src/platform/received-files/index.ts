import { clearSharedPayloads, getResolvedSharedPayloadsAsync, getSharedPayloads } from 'expo-sharing';
import { sameFact } from '../../../lib/same-fact';
import { files } from '../files';
import type { ReceivedFiles } from './port';

/** A file has an address. By its kind the package takes a table or a page for a text that somebody shared. */
const isFile = (address: string) => /^(content|file):\/\//.test(address);
const waiting = () => getSharedPayloads().map(({ value }) => value);
let taken: readonly string[] = [];

export const receivedFiles: ReceivedFiles = {
  isWaiting: () => waiting().some(isFile),
  async take() {
    taken = waiting();
    // A shared link would be asked for over the network.
    if (!taken.every(isFile)) return [];
    return (await getResolvedSharedPayloadsAsync()).map(({ value, contentUri, contentMimeType, contentSize, originalName }) => {
      // Java writes the address of a file with one stroke. A copy that failed is answered like any other.
      const uri = contentUri?.replace(/^file:\/+/, 'file:///') ?? null;
      const copy = uri === null ? null : files.info(uri);
      return {
        uri: copy === null ? null : uri,
        from: value,
        name: originalName ?? '',
        // The system names no kind for a file that it may not read.
        mime: contentMimeType?.includes('*') === false ? contentMimeType : '',
        size: copy?.size ?? contentSize ?? 0,
      };
    });
  },
  clear() {
    if (sameFact(waiting(), taken)) clearSharedPayloads();
  },
};
