import { useWindowDimensions } from 'react-native';

const LEAST_HEIGHT = 480;

/** Whether all that stands still on a page would leave nothing of what one came for: on a phone held sideways, or with large letters. */
export function useIsLow(leastHeight = LEAST_HEIGHT): boolean {
  const { height, fontScale } = useWindowDimensions();
  return height < leastHeight * fontScale;
}
