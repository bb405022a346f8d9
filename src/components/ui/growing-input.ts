import type { TextStyle } from 'react-native';

/** For a field of several lines: it grows with its text. On the phone all of them do. */
export const growingInput: TextStyle = {};
