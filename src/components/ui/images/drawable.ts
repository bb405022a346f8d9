export interface PictureWish {
  readonly uri: string;
  /** What it has to be asked for with, where not everybody gets it. */
  readonly headers?: Readonly<Record<string, string>> | undefined;
  /** Points that it may have. */
  readonly most: number;
  /**
   * The user wants to see this one, so a browser draws it without a look at its file: many hosts let no page read what they have. One that
   * others have put before the user could hold up the page at each visit, and is drawn only after that.
   */
  readonly isChosen: boolean;
}

/** The address under which a picture can be drawn; null until that is known. */
export type Drawable = { readonly address: string } | 'too-large' | 'broken' | null;
