import type { HandedFile } from '../sharing/port';

/** Where the phone keeps its pictures. The app only adds to it. */
export interface PhotoLibrary {
  /** Asks the user if need be. */
  mayAdd(): Promise<boolean>;
  add(picture: HandedFile): Promise<void>;
}
