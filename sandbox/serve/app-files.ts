// The built app, as any web host would serve it.
import { readFile } from 'node:fs/promises';
import { extname, join, normalize } from 'node:path';
import type { Peer } from '../wire/peer';

const types: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
};

export function serveAppFiles(folder: string): Peer {
  return async ({ url }) => {
    const path = normalize(decodeURIComponent(url.pathname));
    const ending = extname(path);
    const headers = {
      'content-type': types[ending] ?? 'application/octet-stream',
      'cache-control': path.startsWith('/_expo/static/') ? 'public, max-age=31536000, immutable' : 'no-cache',
    };
    try {
      if (ending !== '') return { status: 200, headers, body: await readFile(join(folder, path)) };
    } catch {
      return { status: 404 };
    }
    // Every route of the app is the same page.
    return { status: 200, headers: { ...headers, 'content-type': types['.html'] ?? '' }, body: await readFile(join(folder, 'index.html')) };
  };
}
