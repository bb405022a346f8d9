export interface KeyboardFrame {
  readonly visible: boolean;
  /** Its upper edge in the window. */
  readonly top: number;
}

/** Tells where the on-screen keyboard stands, now and after every change; the result ends it. */
export type FollowKeyboard = (listener: (frame: KeyboardFrame) => void) => () => void;
