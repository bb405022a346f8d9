import { randomUUID } from 'expo-crypto';
import type { ImagePickerAsset, ImagePickerOptions } from 'expo-image-picker';
import { codedError } from '../../../lib/coded-error';
import { appState } from '../app-state';
import { files } from '../files';
import { largeFiles } from '../large-files';
import type { PickedFile, Pickers } from './port';

const images = () => import('expo-image-picker');

interface Drawing {
  resize(size: { readonly width: number } | { readonly height: number }): Drawing;
  renderAsync(): Promise<{
    saveAsync(options: { readonly compress: number; readonly format: string }): Promise<Pick<PickedFile, 'uri' | 'width' | 'height'>>;
    release(): void;
  }>;
  release(): void;
}

// One of the two type checks reads the package's types for the browser, which lack all this.
const manipulate = async (uri: string) => {
  const { ImageManipulator } = (await import('expo-image-manipulator')) as unknown as {
    readonly ImageManipulator: { manipulate(uri: string): Drawing };
  };
  return ImageManipulator.manipulate(uri);
};

/** The system's figures are those of the original, or missing. */
const sizeOf = (uri: string) => files.info(uri)?.size ?? 0;

const fromLibrary = ({ uri, fileName, mimeType, width, height, duration, type }: ImagePickerAsset): PickedFile => ({
  uri,
  name: fileName ?? '',
  mime: mimeType ?? (type === 'video' ? 'video/mp4' : 'image/jpeg'),
  size: sizeOf(uri),
  width,
  height,
  ...(duration === undefined || duration === null ? {} : { seconds: duration / 1000 }),
});

/** The system copies what was taken while the app is in front again: of a long video for many seconds. */
async function tellingBack<T>(onBack: () => void = () => undefined, take: () => Promise<T>): Promise<T> {
  const stop = appState.subscribe((state) => {
    if (state === 'active') onBack();
  });
  try {
    return await take();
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
    const { assets } = await tellingBack(onBack, () => launchCameraAsync(onlyPictures));
    return assets?.[0] === undefined ? null : fromLibrary(assets[0]);
  },
  async pickDocumentRef(onBack) {
    const { getDocumentAsync } = await import('expo-document-picker');
    const { assets } = await tellingBack(onBack, () => getDocumentAsync({ type: '*/*', copyToCacheDirectory: false, multiple: false }));
    const [file] = assets ?? [];
    if (file === undefined) return null;
    const { uri: source, name, mimeType = 'application/octet-stream', size: told = 0 } = file;
    // A part of it would take the last room that the phone has.
    if (told > files.freeBytes()) throw codedError('storage_quota');
    // The package would copy it on the thread that draws: with a large file the whole app stands still.
    const uri = `${files.cacheDirectory}picked/${randomUUID()}`;
    const { size } = await largeFiles.copy(source, uri);
    return { uri, name, mime: mimeType, size, width: 0, height: 0 };
  },
  async lost() {
    if (hasAsked) return [];
    hasAsked = true;
    const { getPendingResultAsync } = await images();
    const result = await getPendingResultAsync();
    return result !== null && 'assets' in result ? (result.assets ?? []).map(fromLibrary) : [];
  },
  async toJpeg({ uri, name, width, height }, { longEdge, quality }) {
    const context = await manipulate(uri);
    try {
      if (Math.max(width, height) > longEdge) context.resize(width >= height ? { width: longEdge } : { height: longEdge });
      const picture = await context.renderAsync();
      try {
        const saved = await picture.saveAsync({ compress: quality, format: 'jpeg' });
        return { uri: saved.uri, name, mime: 'image/jpeg', size: sizeOf(saved.uri), width: saved.width, height: saved.height };
      } finally {
        picture.release();
      }
    } finally {
      context.release();
    }
  },
  async firstPicture({ uri, name }, quality) {
    const { getThumbnailAsync } = await import('expo-video-thumbnails');
    const frame = await getThumbnailAsync(uri, { time: 0, quality });
    return { uri: frame.uri, name, mime: 'image/jpeg', size: sizeOf(frame.uri), width: frame.width, height: frame.height };
  },
  bytes: ({ uri, size }) => Promise.resolve(files.readBytes(uri, 0, size)),
  discard({ uri }) {
    if (uri.startsWith('file:') && files.info(uri) !== null) files.delete(uri);
    return Promise.resolve();
  },
};
