import type { PressableProps } from 'react-native';

const dimmed = { opacity: 0.6 };

/** While it is pressed a thing grows dim, unless it has a look of its own for that: a style that is a function. */
export const withPressedLook = ({ style, ...rest }: PressableProps): PressableProps => ({
  ...rest,
  // What only lies around something else is no thing to press.
  style: typeof style === 'function' || rest.accessible === false ? style : ({ pressed }) => [style, pressed && dimmed],
});
