/** On a phone every way back goes through the router, which knows its pages. */
export const useKeptPages = (): void => undefined;
