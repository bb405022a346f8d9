import { isAvailableAsync, shareAsync } from 'expo-sharing';
import type { Sharing } from './port';
import { writeCopy } from './write-copy';

export const sharing: Sharing = {
  isAvailable: isAvailableAsync,
  async share(file, title) {
    await shareAsync(await writeCopy(file), { mimeType: file.mimeType, dialogTitle: title });
  },
};
