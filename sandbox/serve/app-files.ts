// The built app, as any web host would serve it: with the headers that its `_headers` file asks for.
import { readFile } from 'node:fs/promises';
import { extname, join, normalize } from 'node:path';
import type { Peer } from '../wire/peer';
import { readHeaderRules } from './header-rules';

const types: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript; charset=utf-8',
  '.css': 'text/css; charset=utf-8',
  '.json': 'application/json',
  '.png': 'image/png',
  '.svg': 'image/svg+xml',
  '.ico': 'image/x-icon',
  '.ttf': 'font/ttf',
  '.wasm': 'application/wasm',
};

export function serveAppFiles(folder: string): Peer {
  const rules = readHeaderRules(folder);
  return async ({ url }) => {
    const path = normalize(decodeURIComponent(url.pathname));
    const ending = extname(path);
    const headers = {
      'content-type': types[ending] ?? 'application/octet-stream',
      'cache-control': path.startsWith('/_expo/static/') ? 'public, max-age=31536000, immutable' : 'no-cache',
      ...(await rules)(path),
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
