import { isAvailableAsync, shareAsync } from 'expo-sharing';
import type { Sharing } from './port';

export const sharing: Sharing = {
  isAvailable: isAvailableAsync,
  shareFile: (uri, { mimeType, title }) => shareAsync(uri, { mimeType, dialogTitle: title }),
};
