/** Stands in a modal. On the phone the system lets nobody get behind it. */
export const InFront = () => null;
