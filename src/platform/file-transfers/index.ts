import * as fileSystem from 'expo-file-system';
import { codedError } from '../../../lib/coded-error';
import { files } from '../files';
import { pathOf } from '../files/path-of';
import { largeFiles } from '../large-files';
import type { FileTransfers } from './port';
import { readRange } from './read-range';

const COPY_BYTES = 1_048_576;

const folder = `${files.cacheDirectory}parts/`;
let made = 0;

/** Where a part lies while it is on its way. What an earlier run has left goes first. */
function newPlace(): string {
  if (made === 0) {
    if (files.info(folder) !== null) files.delete(folder);
    files.makeDirectory(folder);
  }
  return `${folder}${++made}`;
}

interface Upload {
  uploadAsync(): Promise<{ readonly status: number; readonly body: string }>;
  cancel(): void;
}

interface UploadOptions {
  readonly httpMethod: string;
  readonly headers: Readonly<Record<string, string>>;
  readonly onProgress: (progress: { readonly bytesSent: number }) => void;
}

// One of the two type checks reads the package's types for the browser, which lack all this.
const { File } = fileSystem as unknown as {
  readonly File: new (uri: string) => { createUploadTask(url: string, options: UploadOptions): Upload };
};

/** The system ends a cancelled task late, without a result or as a failure of any name. */
async function finish<Result>(run: () => Promise<Result | null | undefined>, cancel: () => void, signal?: AbortSignal): Promise<Result> {
  signal?.throwIfAborted();
  let leave = (): void => undefined;
  const left = new Promise<null>((resolve) => {
    leave = () => {
      cancel();
      resolve(null);
    };
  });
  signal?.addEventListener('abort', leave, { once: true });
  try {
    const result = await Promise.race([run(), left]).catch((cause: unknown) => {
      signal?.throwIfAborted();
      throw new TypeError('network_failed', { cause });
    });
    signal?.throwIfAborted();
    if (result === undefined || result === null) throw new TypeError('network_failed');
    return result;
  } finally {
    signal?.removeEventListener('abort', leave);
  }
}

export const fileTransfers: FileTransfers = {
  async cut({ uri, offset, length }) {
    const size = await largeFiles.size(uri);
    if (size === null) throw codedError('file_missing');
    const isWhole = offset === 0 && size === length;
    const slice = isWhole ? uri : newPlace();
    const discard = () => (isWhole ? Promise.resolve() : largeFiles.delete(slice));
    if (!isWhole) {
      const { default: blobs } = await import('react-native-blob-util');
      // Where the phone is full it fails at some byte, and leaves what it has.
      await blobs.fs.slice(pathOf(uri), pathOf(slice), offset, offset + length).catch(() => undefined);
      if ((await largeFiles.size(slice)) !== length) {
        await discard();
        throw codedError('storage_quota');
      }
    }
    return {
      async send(url, { method = 'POST', headers, signal, onSent }) {
        const task = new File(slice).createUploadTask(url, {
          httpMethod: method,
          headers,
          onProgress: ({ bytesSent }) => onSent?.(bytesSent),
        });
        const { status, body } = await finish(
          () => task.uploadAsync(),
          () => {
            task.cancel();
          },
          signal,
        );
        return { status, text: body };
      },
      discard,
    };
  },

  async fetch(url, part, signal) {
    const received = newPlace();
    // The newer way tells nothing of what was answered.
    const { createDownloadResumable } = await import('expo-file-system/legacy');
    const range = `bytes=${part.offset}-${part.offset + part.length - 1}`;
    const task = createDownloadResumable(url, received, { headers: { Range: range } });
    try {
      const reply = await finish(
        () => task.downloadAsync(),
        () => void task.cancelAsync().catch(() => undefined),
        signal,
      );
      const answered = readRange(reply, part);
      const { written } = answered;
      if (files.info(received)?.size !== written) throw codedError('asset_truncated');
      for (let at = 0; at < written; at += COPY_BYTES)
        await largeFiles.write(part.uri, part.offset + at, files.readBytes(received, at, COPY_BYTES));
      return answered;
    } finally {
      await largeFiles.delete(received);
    }
  },
};
