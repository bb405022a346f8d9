/** Stands in a dialog. On the phone the system gives the focus back. */
export const FocusReturn = () => null;
