/** Where the phone keeps its pictures. The app only adds to it. */
export interface PhotoLibrary {
  /** Asks the user if need be. */
  mayAdd(): Promise<boolean>;
  /** Adds a copy of one of the app's own files. */
  add(uri: string): Promise<void>;
}
