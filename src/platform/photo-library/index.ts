import { writeCopy } from '../sharing/write-copy';
import type { PhotoLibrary } from './port';

const library = () => import('expo-media-library/legacy');

export const photoLibrary: PhotoLibrary = {
  async mayAdd() {
    const { requestPermissionsAsync } = await library();
    return (await requestPermissionsAsync(true)).granted;
  },
  async add(picture) {
    const { saveToLibraryAsync } = await library();
    await saveToLibraryAsync(await writeCopy(picture));
  },
};
