export interface PictureWish {
  readonly uri: string;
  /** What it has to be asked for with, where not everybody gets it. */
  readonly headers?: Readonly<Record<string, string>> | undefined;
  /** Points that it may have. */
  readonly most: number;
  /**
   * The user has asked for this picture, so a browser draws it even when its host lets no page read the file. One that others have put
   * before the user could hold up the page at each visit: it is drawn only after a look at its file.
   */
  readonly isChosen: boolean;
}

/** The address under which a picture can be drawn; null until that is known. */
export type Drawable = { readonly address: string } | 'too-large' | 'broken' | null;
