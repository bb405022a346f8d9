import type { Locale } from './port';

/** On a machine without a language a browser says "en-US@posix", in which no date can be written. */
export const locale: Locale = { current: () => navigator.language.replace(/@.*/, '') };
