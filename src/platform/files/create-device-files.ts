// The app's files in the phone's own file system, which promises less than the port: what is missing is made up for here.
import { codedError } from '../../../lib/coded-error';
import type { Files } from './port';

/** The part of the phone's file system that is used here; tests bring another one. */
export interface FileSystem<Mode> {
  readonly File: new (uri: string) => DeviceFile<Mode>;
  readonly FileMode: { readonly ReadOnly: Mode; readonly ReadWrite: Mode };
  readonly Directory: new (uri: string) => DeviceDirectory;
  readonly Paths: {
    readonly document: { readonly uri: string };
    readonly cache: { readonly uri: string };
    readonly availableDiskSpace: number;
  };
}

interface DeviceFile<Mode> {
  readonly uri: string;
  readonly exists: boolean;
  readonly md5: string | null;
  info(): { readonly exists: boolean; readonly size?: number; readonly modificationTime?: number };
  textSync(): string;
  write(text: string): void;
  create(): void;
  open(mode: Mode): FileHandle;
  moveSync(to: DeviceFile<Mode>, options: { readonly overwrite: true }): void;
  delete(): void;
}

interface FileHandle {
  offset: number | null;
  readonly size: number | null;
  readBytes(length: number): Uint8Array;
  writeBytes(bytes: Uint8Array): void;
  close(): void;
}

interface DeviceDirectory {
  readonly exists: boolean;
  listAsRecords(): readonly { readonly uri: string }[];
  create(options: { readonly intermediates: true; readonly idempotent: true }): void;
  moveSync(to: DeviceDirectory): void;
  delete(): void;
}

/** What only the system may use counts as free, too; most phones set so much aside. */
const SYSTEM_BYTES = 134_217_728;

export function createDeviceFiles<Mode>({ File, Directory, Paths, FileMode }: FileSystem<Mode>): Files {
  const isDirectory = (uri: string) => new Directory(uri).exists;

  return {
    documentDirectory: Paths.document.uri,
    cacheDirectory: Paths.cache.uri,
    ready: () => Promise.resolve(),
    // What was handed to the system survives the app.
    flushed: () => Promise.resolve(),
    // There is one page.
    follow: () => Promise.resolve(),
    info(uri) {
      if (isDirectory(uri)) return { size: 0, modifiedAt: 0, directory: true };
      const { exists, size = 0, modificationTime = 0 } = new File(uri).info();
      return exists ? { size, modifiedAt: modificationTime, directory: false } : null;
    },
    list: (directory) =>
      new Directory(directory)
        .listAsRecords()
        .map(({ uri }) => uri.replace(/\/$/, '').replace(/^.*\//, ''))
        .sort(),
    makeDirectory(uri) {
      new Directory(uri).create({ intermediates: true, idempotent: true });
    },
    readText: (uri) => new File(uri).textSync(),
    writeText(uri, text) {
      new File(uri).write(text);
    },
    readBytes(uri, offset, length) {
      const handle = new File(uri).open(FileMode.ReadOnly);
      try {
        handle.offset = offset;
        return handle.readBytes(length);
      } finally {
        handle.close();
      }
    },
    writeBytes(uri, offset, bytes) {
      const file = new File(uri);
      if (!file.exists) file.create();
      const handle = file.open(FileMode.ReadWrite);
      try {
        if (offset > (handle.size ?? 0)) throw codedError('file_offset_invalid');
        handle.offset = offset;
        handle.writeBytes(bytes);
      } finally {
        handle.close();
      }
    },
    md5(uri) {
      const { md5 } = new File(uri);
      if (md5 === null) throw codedError('file_missing');
      return md5;
    },
    move(from, to) {
      const source = new File(from);
      const target = new File(to);
      // The system would delete the target first, even if that is the source or a full directory.
      if (source.uri === target.uri) return;
      if (isDirectory(to)) throw codedError('file_exists');
      if (isDirectory(from)) new Directory(from).moveSync(new Directory(to));
      else if (source.exists) source.moveSync(target, { overwrite: true });
      else throw codedError('file_missing');
    },
    delete(uri) {
      if (isDirectory(uri)) new Directory(uri).delete();
      else new File(uri).delete();
    },
    freeBytes: () => Math.max(0, Paths.availableDiskSpace - SYSTEM_BYTES),
  };
}
