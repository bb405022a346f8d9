/** A copy for somebody else, who sees its name. */
export interface HandedFile {
  readonly name: string;
  readonly mimeType: string;
  /** Its bytes, or the place of one of the app's large files. */
  readonly content: Uint8Array | string;
}

/** The phone's way to hand a file to another app or person. */
export interface Sharing {
  isAvailable(): Promise<boolean>;
  /** Settles when the user is done with it. */
  share(file: HandedFile, title: string): Promise<void>;
}

/** Hands words to another app or person. Fails when the user changes their mind. */
export type ShareText = (text: string, name: string) => Promise<void>;
