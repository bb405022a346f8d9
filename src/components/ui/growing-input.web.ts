import type { TextStyle } from 'react-native';

/** For a field of several lines with so much room above and below: it grows with its text. */
export const growingInput = (padding: number) =>
  ({
    fieldSizing: 'content',
    scrollbarWidth: 'none',
    // A long text ends where the padding begins, as on the phone, and not at the round edge of the box.
    scrollPaddingBlock: padding,
    maskImage: `linear-gradient(transparent ${padding}px, #000 0, #000 calc(100% - ${padding}px), transparent 0)`,
  }) as TextStyle;
