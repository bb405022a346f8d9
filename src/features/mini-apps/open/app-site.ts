// A package as a site of its own: its files, and `boot.js`, which is made for whoever asks.
import { placeOf } from '../../../platform/files/place-of';
import type { Files } from '../../../platform/files/port';
import type { ReadSite } from '../../../platform/sites/port';
import type { InstalledPackage } from '../packages';

export const APP_PAGE = '/index.html';

/** Without its type a browser refuses a module, a style or a picture of lines; for the rest it looks for itself. */
const types = new Map(
  Object.entries({
    html: 'text/html; charset=utf-8',
    js: 'text/javascript; charset=utf-8',
    mjs: 'text/javascript; charset=utf-8',
    css: 'text/css; charset=utf-8',
    json: 'application/json',
    svg: 'image/svg+xml',
    wasm: 'application/wasm',
    txt: 'text/plain; charset=utf-8',
  }),
);

export function readPackage(files: Files, { record, directory }: InstalledPackage, boot: () => string): ReadSite {
  const paths = new Set(record.files);
  return async (asked) => {
    const path = asked.slice(1) || 'index.html';
    const mime = types.get(path.slice(path.lastIndexOf('.') + 1).toLowerCase());
    if (path === 'boot.js') {
      const bytes = new TextEncoder().encode(boot());
      return {
        size: bytes.length,
        mime: 'text/javascript; charset=utf-8',
        bytes: (offset, length) => Promise.resolve(bytes.subarray(offset, offset + length)),
      };
    }
    if (!paths.has(path)) return null;
    const uri = placeOf(directory, ...path.split('/'));
    const info = files.info(uri);
    if (info === null || info.directory) return null;
    return {
      size: info.size,
      ...(mime === undefined ? {} : { mime }),
      bytes: (offset, length) => Promise.resolve(files.readBytes(uri, offset, length)),
    };
  };
}
