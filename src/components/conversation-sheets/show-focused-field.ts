/** After the keyboard has taken its room. On the phone the view that scrolls does so by itself. */
export const showFocusedField = (): void => undefined;
