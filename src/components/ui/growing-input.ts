import type { TextStyle } from 'react-native';

/** For a field of several lines with so much room above and below: it grows with its text. On the phone all of them do. */
export const growingInput = (_padding: number): TextStyle => ({});
