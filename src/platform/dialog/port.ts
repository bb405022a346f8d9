export interface DialogButton {
  readonly text: string;
  /** "primary" is the way on that most people want. */
  readonly style?: 'default' | 'primary' | 'cancel' | 'destructive';
  readonly onPress?: () => void;
}

export interface DialogRequest {
  readonly title: string;
  readonly message?: string;
  /** What one decides about, to be read letter by letter: a host. It is never cut. */
  readonly subject?: string;
  /** Default: one button "好". */
  readonly buttons?: readonly DialogButton[];
  /**
   * Whether a tap outside or the back button closes it without an answer. Default: no; but the back button presses "cancel" if there is
   * one, and closes what only tells something.
   */
  readonly dismissable?: boolean;
}

/** Asks the user, above everything else. Requests wait for each other. The root layout mounts `DialogHost`. */
export type ShowDialog = (request: DialogRequest) => void;
