export interface Haptics {
  /** The short tap that says: done. A device that cannot gives none. */
  success(): Promise<void>;
}
