// The phone's file system as far as the app uses it, over Node's: it refuses and deletes what the phone's refuses and deletes.
import { createHash } from 'node:crypto';
import * as fs from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import type { FileSystem } from '../../src/platform/files/create-device-files';

/**
 * A missing path gives undefined instead of an exception, and so counts as no directory.
 */
const isDirectory = (path: string) => fs.statSync(path, { throwIfNoEntry: false })?.isDirectory() === true;

class Place {
  readonly path: string;

  constructor(uri: string) {
    // Directories write their URI with a slash at the end and files without. Removing it gives
    // both the same form of path, to which `Directory.uri` adds exactly one slash again.
    this.path = fileURLToPath(uri).replace(/\/$/, '');
  }

  delete() {
    // Without `force` this throws when nothing is there, while `recursive` lets it take a
    // directory with its contents.
    fs.rmSync(this.path, { recursive: true });
  }
}

class File extends Place {
  get uri() {
    return pathToFileURL(this.path).href;
  }
  get exists() {
    return fs.existsSync(this.path) && !isDirectory(this.path);
  }
  get md5() {
    return createHash('md5').update(fs.readFileSync(this.path)).digest('hex');
  }
  info() {
    const found = fs.statSync(this.path, { throwIfNoEntry: false });
    return found === undefined ? { exists: false } : { exists: true, size: found.size, modificationTime: found.mtimeMs };
  }
  textSync() {
    return fs.readFileSync(this.path, 'utf8');
  }
  write(text: string) {
    fs.writeFileSync(this.path, text);
  }
  create() {
    // The flag `wx` fails if the file exists, so creating never empties a file that is already
    // there.
    fs.writeFileSync(this.path, '', { flag: 'wx' });
  }
  open(mode: 'r' | 'rw') {
    // `r+` allows writing without emptying the file, but needs the file to exist. Reads and writes
    // start at `offset`, which they leave where the caller put it; `size` is the size at opening.
    const handle = fs.openSync(this.path, mode === 'r' ? 'r' : 'r+');
    return {
      offset: 0,
      size: fs.fstatSync(handle).size,
      readBytes(length: number) {
        const bytes = new Uint8Array(length);
        // Cut to the bytes really read: fewer than asked near the end of the file, and none beyond
        // it.
        return bytes.subarray(0, fs.readSync(handle, bytes, 0, length, this.offset));
      },
      writeBytes(bytes: Uint8Array) {
        fs.writeSync(handle, bytes, 0, bytes.length, this.offset);
      },
      close() {
        fs.closeSync(handle);
      },
    };
  }
  /** Without the script. */
  async copy(to: { readonly uri: string }) {
    await fs.promises.copyFile(this.path, new Place(to.uri).path);
  }
  moveSync(to: { readonly uri: string }) {
    const { path } = new Place(to.uri);
    // Whatever stands at the target goes first, even a directory, and a missing target is no
    // error.
    fs.rmSync(path, { recursive: true, force: true });
    fs.renameSync(this.path, path);
  }
}

class Directory extends Place {
  get uri() {
    return `${pathToFileURL(this.path).href}/`;
  }
  get exists() {
    return isDirectory(this.path);
  }
  listAsRecords() {
    return fs.readdirSync(this.path).map((name) => ({ uri: pathToFileURL(join(this.path, name)).href }));
  }
  create() {
    fs.mkdirSync(this.path, { recursive: true });
  }
  moveSync(to: unknown) {
    const { path } = to as Directory;
    if (!isDirectory(dirname(path))) throw new Error('there is no directory above');
    // An existing directory is not replaced: moving `a` onto an existing `b` ends in `b/moved
    // inside`, so code that counts on replacement will not find its files where it looks.
    fs.renameSync(this.path, isDirectory(path) ? join(path, 'moved inside') : path);
  }
}

export function createNodeFileSystem(folder: string): FileSystem<'r' | 'rw'> {
  const place = (name: string) => {
    // Both places exist before the app first asks for them.
    fs.mkdirSync(join(folder, name), { recursive: true });
    return { uri: `${pathToFileURL(join(folder, name)).href}/` };
  };
  return {
    File,
    Directory,
    FileMode: { ReadOnly: 'r', ReadWrite: 'rw' },
    Paths: { document: place('documents'), cache: place('cache'), availableDiskSpace: 2 ** 36 },
  };
}
