/** The phone's way to hand a file to another app or person. */
export interface Sharing {
  isAvailable(): Promise<boolean>;
  /** One of the app's own files. Settles when the user is done with it. */
  shareFile(uri: string, options: { readonly mimeType: string; readonly title: string }): Promise<void>;
}
