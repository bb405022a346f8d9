/** For a button beside an input: pressing it leaves the focus, and with it the keyboard, where it is. On the phone that is so. */
export const keepFocus = {};

/** After the press of one that is part of writing. */
export const backToInput = (_press: unknown): void => undefined;
