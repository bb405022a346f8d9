import * as fileSystem from 'expo-file-system';
import { files } from '../files';
import { pathOf } from '../files/path-of';
import { createLargeFiles } from './create-large-files';

interface CopiedFile {
  copy(to: CopiedFile, options: { readonly overwrite: true }): Promise<void>;
}

// One of the two type checks reads the package's types for the browser, which lack all this.
const { File } = fileSystem as unknown as { readonly File: new (uri: string) => CopiedFile };

const tools = async () => (await import('react-native-blob-util')).default.fs;

export const largeFiles = createLargeFiles(files, {
  async copy(source, uri) {
    // What another app sends through a pipe has no length, and would arrive empty the other way.
    if (source.startsWith('content:')) await (await tools()).cp(source, pathOf(uri));
    else await new File(source).copy(new File(uri), { overwrite: true });
  },
  hashFile: async (uri) => (await tools()).hash(pathOf(uri), 'sha256'),
});
