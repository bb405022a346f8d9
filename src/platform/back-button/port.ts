/**
 * While `onBack` is there, the back button of the phone or the browser runs it in place of leaving the page; of several the
 * latest. On the phone a modal hears the button by itself.
 */
export type UseBackButton = (onBack: (() => void) | undefined) => void;

/** Goes to the page that was in front before the app was loaded anew on this one. False where there is none. */
export type GoBeyondLoad = () => boolean;
