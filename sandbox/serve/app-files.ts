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
      'cache-control': 'no-cache',
      ...(await rules)(path),
    };
    const read = (...names: readonly string[]) => readFile(join(folder, ...names)).catch(() => undefined);
    if (ending !== '') {
      const body = await read(path);
      return body === undefined ? { status: 404 } : { status: 200, headers, body };
    }
    // Every route of the app is the same page, but a folder with a page of its own shows that.
    const page = (path.endsWith('/') ? await read(path, 'index.html') : undefined) ?? (await read('index.html'));
    return page === undefined
      ? { status: 404 }
      : { status: 200, headers: { ...headers, 'content-type': types['.html'] ?? '' }, body: page };
  };
}
