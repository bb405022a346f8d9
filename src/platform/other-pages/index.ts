import type { OtherPages } from './port';

export const otherPages: OtherPages = { tell: () => undefined, subscribe: () => () => undefined };
