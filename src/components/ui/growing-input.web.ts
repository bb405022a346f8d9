import type { TextStyle } from 'react-native';

/** For a field of several lines: it grows with its text. A browser that cannot do that shows two. */
export const growingInput = { fieldSizing: 'content' } as TextStyle;
