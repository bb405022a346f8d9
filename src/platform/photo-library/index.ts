import type { PhotoLibrary } from './port';

const library = () => import('expo-media-library/legacy');

export const photoLibrary: PhotoLibrary = {
  async mayAdd() {
    const { requestPermissionsAsync } = await library();
    return (await requestPermissionsAsync(true)).granted;
  },
  async add(uri) {
    const { saveToLibraryAsync } = await library();
    await saveToLibraryAsync(uri);
  },
};
