import * as fileSystem from 'expo-file-system';
import type { LoadNativeAssets, NativeAssets } from './port';

interface CopiedFile {
  readonly size: number;
  copy(to: CopiedFile): Promise<void>;
}

// One of the two type checks reads the package's types for the browser, which lack all this.
const { File } = fileSystem as unknown as { readonly File: new (uri: string) => CopiedFile };

const hashFile = async (uri: string) => {
  const { default: blobs } = await import('react-native-blob-util');
  return blobs.fs.hash(decodeURIComponent(uri), 'sha256');
};

const assets: NativeAssets = {
  hashFile,
  async copyDurable(source, destination) {
    const copy = new File(destination);
    await new File(source).copy(copy);
    return { size: copy.size, sha256: await hashFile(destination) };
  },
};

export const loadOrvoAssetsNative: LoadNativeAssets = () => Promise.resolve(assets);
