/** How long a finger stays where it is to hold an app, in milliseconds. */
export const HOLD_MS = 350;
