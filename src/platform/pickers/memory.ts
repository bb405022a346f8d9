import type { Files } from '../files/port';
import type { PickedFile, Pickers } from './port';

interface Taken extends Partial<Omit<PickedFile, 'uri' | 'size'>> {
  readonly bytes: Uint8Array;
}

/** Answers what the user is said to take next. A picture becomes a JPEG of as many bytes as `jpegBytes` says. */
export function createMemoryPickers(files: Files, { jpegBytes = 1000 } = {}) {
  const taken: (readonly Taken[])[] = [];
  let count = 0;
  const put = ({ bytes, ...facts }: Taken): PickedFile => {
    const uri = `${files.cacheDirectory}picked-${++count}`;
    files.writeBytes(uri, 0, bytes);
    return { name: 'photo.heic', mime: 'image/heic', width: 4000, height: 3000, ...facts, uri, size: bytes.length };
  };
  const next = () => Promise.resolve((taken.shift() ?? []).map(put));
  const several = async (onBack?: () => void) => {
    await Promise.resolve();
    onBack?.();
    return next();
  };
  const one = async (onBack?: () => void) => (await several(onBack))[0] ?? null;
  const jpeg = ({ name }: PickedFile) => Promise.resolve(put({ bytes: new Uint8Array(jpegBytes).fill(count), name, mime: 'image/jpeg' }));
  const pickers: Pickers = {
    prepare: () => Promise.resolve(),
    library: (_, onBack) => several(onBack),
    pictures: next,
    camera: one,
    pickDocumentRef: one,
    lost: next,
    toJpeg: jpeg,
    firstPicture: jpeg,
    bytes: ({ uri, size }) => Promise.resolve(files.readBytes(uri, 0, size)),
    discard({ uri }) {
      if (files.info(uri) !== null) files.delete(uri);
      return Promise.resolve();
    },
  };
  return { pickers, taken };
}
