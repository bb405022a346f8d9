import { randomUUID } from 'expo-crypto';
import type { ImagePickerAsset, ImagePickerOptions } from 'expo-image-picker';
import { codedError } from '../../../lib/coded-error';
import { appState } from '../app-state';
import { files } from '../files';
import { largeFiles } from '../large-files';
import type { PickedFile, Pickers } from './port';

const images = () => import('expo-image-picker');

interface Drawn {
  readonly width: number;
  readonly height: number;
  saveAsync(options: { readonly compress: number; readonly format: string }): Promise<Pick<PickedFile, 'uri' | 'width' | 'height'>>;
  release(): void;
}

interface Drawing {
  resize(size: { readonly width: number } | { readonly height: number }): Drawing;
  renderAsync(): Promise<Drawn>;
  release(): void;
}

/** Draws a picture anew, as large as `change` makes it, and holds it as long as `work` needs it. */
async function draw<T>(uri: string, change: (drawing: Drawing) => void, work: (drawn: Drawn) => T | Promise<T>): Promise<T> {
  // One of the two type checks reads the package's types for the browser, which lack all this.
  const { ImageManipulator } = (await import('expo-image-manipulator')) as unknown as {
    readonly ImageManipulator: { manipulate(uri: string): Drawing };
  };
  const drawing = ImageManipulator.manipulate(uri);
  try {
    change(drawing);
    const drawn = await drawing.renderAsync();
    try {
      return await work(drawn);
    } finally {
      drawn.release();
    }
  } finally {
    drawing.release();
  }
}

/** The system's figures are those of the original, or missing. */
const sizeOf = (uri: string) => files.info(uri)?.size ?? 0;

const remove = (uri: string) => {
  if (files.info(uri) !== null) files.delete(uri);
};

const fromLibrary = ({ uri, fileName, mimeType, width, height, duration, type }: ImagePickerAsset): PickedFile => ({
  uri,
  name: fileName ?? '',
  mime: mimeType ?? (type === 'video' ? 'video/mp4' : 'image/jpeg'),
  size: sizeOf(uri),
  width,
  height,
  ...(duration === undefined || duration === null ? {} : { seconds: duration / 1000 }),
});

/** Where the package puts photos and copies. */
const photos = `${files.cacheDirectory}ImagePicker/`;
const photosNow = () => (files.info(photos) === null ? [] : files.list(photos));

/** The system copies what was taken while the app is in front again: of a long video for many seconds, or until the phone is full. */
async function tellingBack<T>(onBack: () => void = () => undefined, take: () => Promise<T>): Promise<T> {
  const before = photosNow();
  const stop = appState.subscribe((state) => {
    if (state === 'active') onBack();
  });
  try {
    return await take();
  } catch (cause) {
    const isFull = files.freeBytes() === 0;
    for (const name of photosNow()) if (!before.includes(name)) remove(photos + name);
    throw isFull ? codedError('storage_quota', { cause }) : cause;
  } finally {
    stop();
  }
}

const asTheyAre: ImagePickerOptions = { mediaTypes: ['images', 'videos'], quality: 1, exif: false };
const onlyPictures: ImagePickerOptions = { ...asTheyAre, mediaTypes: ['images'] };

const fromLibraryOf = async (options: ImagePickerOptions, selectionLimit: number, onBack?: () => void) => {
  const { launchImageLibraryAsync } = await images();
  const { assets } = await tellingBack(onBack, () =>
    launchImageLibraryAsync({ ...options, allowsMultipleSelection: true, selectionLimit, orderedSelection: true }),
  );
  return (assets ?? []).map(fromLibrary);
};

/** What lay there when the camera was opened; gone once it has answered. */
const inCamera = `${files.cacheDirectory}in-camera.txt`;

/** The system often ends the whole app behind the camera. The package forgets all about the photo then, but for its file. */
async function takeLostPhoto(): Promise<readonly PickedFile[]> {
  if (files.info(inCamera) === null) return [];
  const before = files.readText(inCamera);
  files.delete(inCamera);
  const [uri] = photosNow().flatMap((name) => (before.includes(name) || sizeOf(photos + name) === 0 ? [] : photos + name));
  if (uri === undefined) return [];
  const unchanged = () => undefined;
  return draw(uri, unchanged, ({ width, height }) => [{ uri, name: '', mime: 'image/jpeg', size: sizeOf(uri), width, height }]);
}

/** The system keeps one result, of the time before this start. */
let hasAsked = false;

export const pickers: Pickers = {
  async prepare() {
    await Promise.all([images(), import('expo-image-manipulator'), import('expo-document-picker')]);
  },
  library: (limit, onBack) => fromLibraryOf(asTheyAre, limit, onBack),
  pictures: (limit) => fromLibraryOf(onlyPictures, limit),
  async camera(onBack) {
    const { launchCameraAsync, requestCameraPermissionsAsync } = await images();
    if (!(await requestCameraPermissionsAsync()).granted) return 'refused';
    files.writeText(inCamera, photosNow().join('\n'));
    try {
      const { assets } = await tellingBack(onBack, () => launchCameraAsync(onlyPictures));
      return assets?.[0] === undefined ? null : fromLibrary(assets[0]);
    } finally {
      remove(inCamera);
    }
  },
  async pickDocumentRef(onBack) {
    const { getDocumentAsync } = await import('expo-document-picker');
    const { assets } = await tellingBack(onBack, () => getDocumentAsync({ type: '*/*', copyToCacheDirectory: false, multiple: false }));
    const [file] = assets ?? [];
    if (file === undefined) return null;
    const { uri: source, name } = file;
    // A part of it would take the last room that the phone has.
    if ((file.size ?? 0) > files.freeBytes()) throw codedError('storage_quota');
    // The package would copy it on the thread that draws: with a large file the whole app stands still.
    const uri = `${files.cacheDirectory}picked/${randomUUID()}`;
    const { size } = await largeFiles.copy(source, uri);
    // What nobody knows of it is null here, whatever the package's types say.
    return { uri, name, mime: file.mimeType ?? 'application/octet-stream', size, width: 0, height: 0 };
  },
  async lost() {
    if (hasAsked) return [];
    hasAsked = true;
    const { getPendingResultAsync } = await images();
    const result = await getPendingResultAsync();
    const kept = result !== null && 'assets' in result ? (result.assets ?? []).map(fromLibrary) : [];
    return kept.length > 0 ? kept : takeLostPhoto();
  },
  async toJpeg({ uri, name, width, height }, { longEdge, quality }) {
    const fit = (drawing: Drawing) => {
      if (Math.max(width, height) > longEdge) drawing.resize(width >= height ? { width: longEdge } : { height: longEdge });
    };
    const saved = await draw(uri, fit, (drawn) => drawn.saveAsync({ compress: quality, format: 'jpeg' }));
    return { uri: saved.uri, name, mime: 'image/jpeg', size: sizeOf(saved.uri), width: saved.width, height: saved.height };
  },
  async firstPicture({ uri, name }, quality) {
    const { getThumbnailAsync } = await import('expo-video-thumbnails');
    const frame = await getThumbnailAsync(uri, { time: 0, quality });
    return { uri: frame.uri, name, mime: 'image/jpeg', size: sizeOf(frame.uri), width: frame.width, height: frame.height };
  },
  bytes: ({ uri, size }) => Promise.resolve(files.readBytes(uri, 0, size)),
  discard({ uri }) {
    if (uri.startsWith('file:')) remove(uri);
    return Promise.resolve();
  },
};
