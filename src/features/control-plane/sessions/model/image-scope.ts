// Which images a text of the session may mean when it names one by its path on the computer: those that the session had
// registered up to that text.
import type { RegisteredImage } from './session-records';

/** One more source than `earlier`, so that scopes share what came before. Scopes with equal keys hold the same sources. */
export interface ImageScope {
  /** A digest of all sources; the empty text when there are none. */
  readonly key: string;
  /** How many images it holds. */
  readonly images: number;
  /** An image, or the id of a tool call that may still register one. */
  readonly newest?: RegisteredImage | string;
  readonly earlier?: ImageScope;
}

export const EMPTY_IMAGE_SCOPE: ImageScope = { key: '', images: 0 };
