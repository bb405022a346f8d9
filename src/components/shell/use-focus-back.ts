/** On the phone the system does that. */
export const useFocusBack = (_path: string) => {};
