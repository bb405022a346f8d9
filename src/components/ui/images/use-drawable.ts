import type { Drawable, PictureWish } from './drawable';
import { pictureFits } from './picture-fits';

/** Files and what comes from the web the phone makes smaller by itself, and a drawing is no picture for it. */
export const useDrawable = ({ uri, most }: PictureWish): Drawable =>
  /^data:/i.test(uri) && !pictureFits(uri, most) ? 'too-large' : { address: uri };

/** The phone keeps none of its own accord. */
export const forgetPictures = (): void => undefined;
