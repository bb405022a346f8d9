import type { OtherPages } from './port';

export const otherPages: OtherPages = { tell: () => undefined, subscribe: () => () => undefined };

export const openPages = (_name: string): OtherPages => otherPages;
