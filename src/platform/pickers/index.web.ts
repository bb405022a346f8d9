import { tellUser } from '../../../lib/coded-error';
import type { PickedFile, Pickers } from './port';

interface Wanted {
  readonly accept?: string;
  readonly multiple?: boolean;
  readonly capture?: boolean;
}

/**
 * The browser's own window. It opens only right after a tap, so nothing may be waited for before. Later the browser shows nothing, and
 * says nothing either.
 */
const choose = ({ accept = '', multiple = false, capture = false }: Wanted) =>
  new Promise<readonly File[]>((resolve) => {
    if ((navigator as Partial<Navigator>).userActivation?.isActive === false) {
      resolve([]);
      return;
    }
    const input = document.createElement('input');
    Object.assign(input, { type: 'file', accept, multiple, hidden: true });
    if (capture) input.setAttribute('capture', 'environment');
    const settle = () => {
      input.remove();
      resolve(Array.from(input.files ?? []));
    };
    input.addEventListener('change', settle);
    input.addEventListener('cancel', settle);
    document.body.append(input);
    input.click();
  });

const picked = (file: Blob, name: string, facts: Partial<PickedFile> = {}): PickedFile => ({
  uri: URL.createObjectURL(file),
  name,
  mime: file.type || 'application/octet-stream',
  size: file.size,
  width: 0,
  height: 0,
  ...facts,
});

/** Shows the video to nobody, only to learn of it. */
async function openVideo(uri: string): Promise<HTMLVideoElement> {
  const video = document.createElement('video');
  video.muted = true;
  video.preload = 'auto';
  await new Promise((resolve, reject) => {
    video.onloadeddata = resolve;
    video.onerror = () => {
      reject(tellUser('浏览器无法读取该视频'));
    };
    video.src = uri;
  });
  return video;
}

async function read(file: File): Promise<PickedFile> {
  const known = picked(file, file.name);
  try {
    if (file.type.startsWith('video/')) {
      const { videoWidth: width, videoHeight: height, duration } = await openVideo(known.uri);
      return { ...known, width, height, ...(Number.isFinite(duration) ? { seconds: duration } : {}) };
    }
    const picture = await createImageBitmap(file);
    const { width, height } = picture;
    picture.close();
    return { ...known, width, height };
  } catch {
    return known;
  }
}

async function drawn(source: CanvasImageSource, { width, height }: { width: number; height: number }, quality: number, name: string) {
  const canvas = new OffscreenCanvas(width, height);
  const context = canvas.getContext('2d');
  if (context === null) throw tellUser('浏览器无法处理该图片');
  // What is clear in the original would turn black.
  context.fillStyle = '#FFFFFF';
  context.fillRect(0, 0, width, height);
  context.drawImage(source, 0, 0, width, height);
  return picked(await canvas.convertToBlob({ type: 'image/jpeg', quality }), name, { width, height });
}

const fromLibrary = async (accept: string, limit: number, onBack?: () => void) => {
  const files = await choose({ accept, multiple: true });
  onBack?.();
  return Promise.all(files.slice(0, limit).map(read));
};

export const pickers: Pickers = {
  prepare: () => Promise.resolve(),
  library: (limit, onBack) => fromLibrary('image/*,video/*', limit, onBack),
  pictures: (limit) => fromLibrary('image/*', limit),
  async camera(onBack) {
    const [photo] = await choose({ accept: 'image/*', capture: true });
    onBack?.();
    return photo === undefined ? null : read(photo);
  },
  async pickDocumentRef() {
    const [file] = await choose({});
    return file === undefined ? null : picked(file, file.name);
  },
  lost: () => Promise.resolve([]),
  async toJpeg({ uri, name, width, height }, { longEdge, quality }) {
    const scale = Math.min(1, longEdge / Math.max(width, height, 1));
    const blob = await (await fetch(uri)).blob();
    // The browser's own scaling is many times faster than a script's, and does not hold up the page.
    const resize = scale < 1 ? { resizeWidth: Math.round(width * scale), resizeHeight: Math.round(height * scale) } : {};
    const picture = await createImageBitmap(blob, { ...resize, resizeQuality: 'high' }).catch((cause: unknown) => {
      throw tellUser('无法识别原图格式，请通过文件发送', { cause });
    });
    try {
      return await drawn(picture, picture, quality, name);
    } finally {
      picture.close();
    }
  },
  async firstPicture({ uri, name }, quality) {
    const video = await openVideo(uri);
    return drawn(video, { width: video.videoWidth, height: video.videoHeight }, quality, name);
  },
  bytes: async ({ uri }) => new Uint8Array(await (await fetch(uri)).arrayBuffer()),
  discard({ uri }) {
    URL.revokeObjectURL(uri);
    return Promise.resolve();
  },
};
