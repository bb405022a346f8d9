import type { Clipboard } from './port';

export const clipboard: Clipboard = { setText: (text) => navigator.clipboard.writeText(text) };
