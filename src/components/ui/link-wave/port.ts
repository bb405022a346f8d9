import type { TextProps } from 'react-native';

/** How a text hears of a finger on it. */
export type LinkTouch = (touch: {
  readonly onIn: () => void;
  readonly onOut: () => void;
  /** It was a press and no scroll. */
  readonly onPress: NonNullable<TextProps['onPress']>;
}) => TextProps;
