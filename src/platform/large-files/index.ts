import * as fileSystem from 'expo-file-system';
import { files } from '../files';
import { pathOf } from '../files/path-of';
import { createLargeFiles } from './create-large-files';

interface CopiedFile {
  copy(to: CopiedFile, options: { readonly overwrite: true }): Promise<void>;
}

// One of the two type checks reads the package's types for the browser, which lack all this.
const { File } = fileSystem as unknown as { readonly File: new (uri: string) => CopiedFile };

export const largeFiles = createLargeFiles(files, {
  copy: (source, uri) => new File(source).copy(new File(uri), { overwrite: true }),
  async hashFile(uri) {
    const { default: blobs } = await import('react-native-blob-util');
    return blobs.fs.hash(pathOf(uri), 'sha256');
  },
});
