export interface PickedFile {
  /** A copy of our own, until it is discarded. */
  readonly uri: string;
  /** Empty when the system names none. */
  readonly name: string;
  readonly mime: string;
  /** Of the copy, in bytes. */
  readonly size: number;
  /** 0 when unknown. */
  readonly width: number;
  readonly height: number;
  /** Of a video. */
  readonly seconds?: number;
}

interface JpegOptions {
  /** In pixels; a smaller picture keeps its size. */
  readonly longEdge: number;
  /** 0 to 1 */
  readonly quality: number;
}

/**
 * What the user takes outside the app. Whoever goes back without taking anything has picked nothing. `onBack`: the app is in front
 * again, and what was taken may still need its time.
 */
export interface Pickers {
  /** Loads what the pickers need: a browser opens them only right after a tap. */
  prepare(): Promise<void>;
  /** Pictures and videos, as they are. */
  library(limit: number, onBack?: () => void): Promise<readonly PickedFile[]>;
  /** Pictures only. */
  pictures(limit: number): Promise<readonly PickedFile[]>;
  /** "refused" when the user does not let the app use the camera. */
  camera(onBack?: () => void): Promise<PickedFile | 'refused' | null>;
  pickDocumentRef(onBack?: () => void): Promise<PickedFile | null>;
  /** What the user took while the system had ended the app. */
  lost(): Promise<readonly PickedFile[]>;
  toJpeg(picture: PickedFile, options: JpegOptions): Promise<PickedFile>;
  firstPicture(video: PickedFile, quality: number): Promise<PickedFile>;
  /** All of a small one. */
  bytes(file: PickedFile): Promise<Uint8Array>;
  discard(file: PickedFile): Promise<void>;
}
