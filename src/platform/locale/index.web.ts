import type { Locale } from './port';

export const locale: Locale = { current: () => navigator.language };
