import type { TextProps } from 'react-native';

/** For words within a text that can be pressed and held. */
export const useTextHold = (onPress: () => void, onLongPress: () => void): TextProps => ({ onPress, onLongPress });
