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

const tasks = () => import('expo-file-system/legacy');

interface Task<Result> {
  readonly run: () => Promise<Result | null | undefined>;
  cancelAsync(): Promise<void>;
}

/** The system ends a cancelled task without a result, and names its failures as it likes. */
async function finish<Result>({ run, cancelAsync }: Task<Result>, signal: AbortSignal | undefined): Promise<Result> {
  signal?.throwIfAborted();
  let leave = (): void => undefined;
  // The system says nothing more where the reply itself breaks off.
  const left = new Promise<undefined>((resolve) => (leave = () => resolve(undefined)));
  const cancel = () => {
    void cancelAsync().catch(() => undefined);
    leave();
  };
  signal?.addEventListener('abort', cancel, { once: true });
  try {
    const result = await Promise.race([run(), left]).catch((cause: unknown) => {
      signal?.throwIfAborted();
      throw new TypeError('network_failed', { cause });
    });
    signal?.throwIfAborted();
    if (result === undefined || result === null) throw new TypeError('network_failed');
    return result;
  } finally {
    signal?.removeEventListener('abort', cancel);
  }
}

export const fileTransfers: FileTransfers = {
  async cut({ uri, offset, length }) {
    const isWhole = offset === 0 && (await largeFiles.size(uri)) === length;
    const slice = isWhole ? uri : newPlace();
    const discard = () => (isWhole ? Promise.resolve() : largeFiles.delete(slice));
    if (!isWhole) {
      const { default: blobs } = await import('react-native-blob-util');
      await blobs.fs.slice(pathOf(uri), pathOf(slice), offset, offset + length);
      // The system cuts short without a word where the disk is full.
      if ((await largeFiles.size(slice)) !== length) {
        await discard();
        throw codedError('storage_quota');
      }
    }
    return {
      async send(url, { method = 'POST', headers, signal, onSent }) {
        const { createUploadTask, FileSystemUploadType } = await tasks();
        const options = { httpMethod: method, uploadType: FileSystemUploadType.BINARY_CONTENT, headers: { ...headers } } as const;
        const task = createUploadTask(url, slice, options, ({ totalBytesSent }) => onSent?.(totalBytesSent));
        const { status, body } = await finish({ run: () => task.uploadAsync(), cancelAsync: () => task.cancelAsync() }, signal);
        return { status, text: body };
      },
      discard,
    };
  },

  async fetch(url, part, signal) {
    const received = newPlace();
    const { createDownloadResumable } = await tasks();
    const range = `bytes=${part.offset}-${part.offset + part.length - 1}`;
    const task = createDownloadResumable(url, received, { headers: { Range: range } });
    try {
      const reply = await finish({ run: () => task.downloadAsync(), cancelAsync: () => task.cancelAsync() }, signal);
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
