import { Share } from 'react-native';
import type { ShareText } from './port';

export const shareText: ShareText = async (message) => {
  await Share.share({ message });
};
