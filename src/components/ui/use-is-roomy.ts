import { useWindowDimensions } from 'react-native';

const LEAST_WIDTH = 240;

/** Whether the user's letters are small enough for a few words to stand side by side. A browser makes its window narrow instead. */
export function useIsRoomy(): boolean {
  const { width, fontScale } = useWindowDimensions();
  return fontScale < 1.5 && width / fontScale >= LEAST_WIDTH;
}
