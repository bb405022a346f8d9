import { useWindowDimensions } from 'react-native';

/** Whether the user's letters are small enough for a few words to stand side by side. */
export const useIsRoomy = (): boolean => useWindowDimensions().fontScale < 1.5;
