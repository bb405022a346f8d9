/*
 * Turns React Native's show and hide events into one listener call with visibility and upper edge.
 * Both subscriptions last until the returned function removes them.
 */
import { Dimensions, Keyboard, type KeyboardMetrics } from 'react-native';
import type { FollowKeyboard } from './port';

export const followKeyboard: FollowKeyboard = (listener) => {
  const tell = ({ height, screenY }: KeyboardMetrics) => {
    listener({ visible: height > 0 && screenY < Dimensions.get('screen').height, top: screenY });
  };
  const subscriptions = [
    Keyboard.addListener('keyboardDidShow', ({ endCoordinates }) => {
      tell(endCoordinates);
    }),
    Keyboard.addListener('keyboardDidHide', () => {
      listener({ visible: false, top: 0 });
    }),
  ];
  // A keyboard that is already up sends no event, so its present frame is told at once.
  const now = Keyboard.isVisible() ? Keyboard.metrics() : undefined;
  if (now !== undefined) tell(now);
  return () => {
    for (const subscription of subscriptions) subscription.remove();
  };
};
