import { pictureFits } from './picture-fits';

/** Whether a picture may be shown; null until that is known. Files and what comes from the web the phone makes smaller by itself. */
export const usePictureFits = (uri: string, most: number): boolean | null => !/^data:/i.test(uri) || pictureFits(uri, most);
