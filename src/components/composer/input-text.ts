// The composer's text: the input and the layer that draws over it must break their lines at the same places.
const MAX_TEXT_HEIGHT = 132;
export const PADDING = 14;

export const inputLetters = { fontSize: 16, lineHeight: 22, includeFontPadding: false } as const;

export const inputText = {
  ...inputLetters,
  paddingVertical: PADDING,
  paddingLeft: 18,
  paddingRight: 18,
} as const;

/** It grows with its text up to this, then it scrolls. */
export const MAX_INPUT_HEIGHT = MAX_TEXT_HEIGHT + 2 * PADDING;
