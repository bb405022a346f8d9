// Files that the phone's own side sends, fetches and cuts, without the script touching their bytes.
import { createHash } from 'node:crypto';
import { copyFileSync, createReadStream, createWriteStream, readFileSync, statSync, writeFileSync } from 'node:fs';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { ReadableStream } from 'node:stream/web';
import { fileURLToPath } from 'node:url';
import { codedError } from '../../lib/coded-error';
import type { Surroundings } from './media';
import { SharedObject } from './shared-object';

interface TransferOptions {
  readonly headers?: Readonly<Record<string, string>>;
}

const isCancelled = (error: unknown) => error instanceof Error && error.name === 'AbortError';

/** Names as most computers write them, which Android leaves as they are. */
const headersOf = ({ headers }: Response) =>
  Object.fromEntries(Array.from(headers, ([name, value]) => [name.replace(/(?<![a-z])[a-z]/g, (letter) => letter.toUpperCase()), value]));

export const createUploadTask = (give: (value: unknown) => unknown) =>
  class extends SharedObject {
    private caller = new AbortController();

    async start(
      url: string,
      { uri }: { readonly uri: string },
      { headers, httpMethod }: TransferOptions & { readonly httpMethod: string },
    ) {
      // Cancelled before it began counts for nothing.
      this.caller = new AbortController();
      const path = fileURLToPath(uri);
      const { size } = statSync(path);
      const reply = await fetch(url, {
        method: httpMethod,
        headers: { ...headers, 'content-length': String(size) },
        body: Readable.toWeb(createReadStream(path)) as BodyInit,
        signal: this.caller.signal,
        duplex: 'half',
      } as RequestInit);
      this.emit('progress', give({ bytesSent: size, totalBytes: size }));
      return { status: reply.status, headers: headersOf(reply), body: await reply.text() };
    }
    cancel() {
      this.caller.abort();
    }
  };

/** `tell` hands the events of the module to the script. */
export function createTransfers(tell: (event: string, details: object) => void) {
  const running = new Map<string, AbortController>();

  /** Answers null when it was cancelled. */
  async function transfer<T>(id: string, work: (signal: AbortSignal) => Promise<T>): Promise<T | null> {
    const caller = new AbortController();
    running.set(id, caller);
    try {
      return await work(caller.signal);
    } catch (error) {
      if (isCancelled(error)) return null;
      throw error;
    } finally {
      running.delete(id);
    }
  }

  return {
    /** The file begins anew, whatever part of the source was asked for. */
    downloadResumableStartAsync: (url: string, file: string, id: string, { headers }: TransferOptions) =>
      transfer(id, async (signal) => {
        const reply = await fetch(url, { headers: { ...headers }, signal });
        if (reply.body === null) writeFileSync(fileURLToPath(file), '');
        else await pipeline(Readable.fromWeb(reply.body as ReadableStream), createWriteStream(fileURLToPath(file)));
        const { size } = statSync(fileURLToPath(file));
        tell('expo-file-system.downloadProgress', { uuid: id, data: { totalBytesWritten: size, totalBytesExpectedToWrite: size } });
        return { status: reply.status, headers: headersOf(reply), uri: file };
      }),

    networkTaskCancelAsync(id: string) {
      running.get(id)?.abort();
      return Promise.resolve();
    },
  };
}

/** The few calls that are taken of a package with many. */
export const createFileTools = (surroundings: Pick<Surroundings, 'isFull' | 'offered'>) => ({
  getConstants: () => ({}),
  stat(path: string, answer: (error: null, found: object) => void) {
    answer(null, { size: statSync(path).size });
  },
  hash: (path: string, algorithm: string) => Promise.resolve(createHash(algorithm).update(readFileSync(path)).digest('hex')),
  cp(source: string, target: string, answer: (error?: string) => void) {
    const path = surroundings.offered.get(source) ?? source;
    if (surroundings.isFull === true) {
      writeFileSync(target, readFileSync(path).subarray(0, 1000));
      answer('write failed: ENOSPC (No space left on device)');
      return;
    }
    copyFileSync(path, target);
    answer();
  },
  slice(source: string, target: string, start: number, end: number) {
    const hasRoom = surroundings.isFull !== true;
    writeFileSync(target, readFileSync(source).subarray(start, hasRoom ? end : start + 1000));
    return hasRoom ? Promise.resolve(target) : Promise.reject(codedError('EUNSPECIFIED'));
  },
});
