/**
 * While `onBack` is there, the browser's back button runs it in place of leaving the page; of several the latest. On the phone a
 * modal hears the back button by itself.
 */
export type UseBackButton = (onBack: (() => void) | undefined) => void;
