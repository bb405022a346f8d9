export interface Haptics {
  /** The short tap that says: done. A device that cannot gives none. */
  success(): Promise<void>;
  /** Lighter still: a finger has moved on by one step. */
  step(): Promise<void>;
}
