// The built app, as any web host would serve it: with the headers that its `_headers` file asks for.
import { readFile } from 'node:fs/promises';
import { extname, join, normalize } from 'node:path';
import type { Peer } from '../wire/peer';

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

type Headers = Readonly<Record<string, string>>;

/** Paths stand at the start of a line, "*" for any rest; what is indented below them are their headers. */
function readRules(text: string): (path: string) => Headers {
  const rules: { readonly path: RegExp; readonly headers: Record<string, string> }[] = [];
  for (const line of text.split('\n')) {
    const [, name, value] = /^\s+([\w-]+):\s*(.+?)\s*$/.exec(line) ?? [];
    if (name !== undefined && value !== undefined) Object.assign(rules.at(-1)?.headers ?? {}, { [name.toLowerCase()]: value });
    else if (line.startsWith('/'))
      rules.push({
        path: new RegExp(
          `^${line
            .trim()
            .replace(/[.+?^${}()|[\]\\]/g, '\\$&')
            .replace(/\*/g, '.*')}$`,
        ),
        headers: {},
      });
  }
  return (path) => Object.assign({}, ...rules.filter((rule) => rule.path.test(path)).map(({ headers }) => headers)) as Headers;
}

export function serveAppFiles(folder: string): Peer {
  const rules = readFile(join(folder, '_headers'), 'utf8').then(readRules, () => readRules(''));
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
