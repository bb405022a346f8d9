import { mkdir, mkdtemp, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { serveAppFiles } from './app-files';

it('serves the app with the headers that it asks for', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'app-'));
  await writeFile(join(folder, 'index.html'), '<p>app');
  await writeFile(join(folder, 'a.js'), '1');
  await mkdir(join(folder, 'site'));
  await writeFile(join(folder, 'site', 'index.html'), '<p>site');
  await writeFile(
    join(folder, '_headers'),
    "# for every host\n/*\n  X-Content-Type-Options: nosniff\n  Content-Security-Policy: default-src 'self'\n/*.js\n  Cache-Control: max-age=60\n",
  );
  const serve = serveAppFiles(folder);
  const ask = (path: string) =>
    serve({
      method: 'GET',
      url: new URL(path, 'http://app.test'),
      headers: {},
      body: new Uint8Array(),
      signal: new AbortController().signal,
    });
  const bodyOf = async (path: string) => new TextDecoder().decode((await ask(path)).body as Uint8Array);
  const get = async (path: string) => {
    const { status, headers = {} } = await ask(path);
    return [status, headers['content-security-policy'], headers['x-content-type-options'], headers['cache-control']];
  };
  expect(await get('/conversation/s1')).toEqual([200, "default-src 'self'", 'nosniff', 'no-cache']);
  expect(await get('/a.js')).toEqual([200, "default-src 'self'", 'nosniff', 'max-age=60']);
  expect((await get('/b.js'))[0]).toBe(404);
  expect([await bodyOf('/site/'), await bodyOf('/site'), await bodyOf('/')]).toEqual(['<p>site', '<p>app', '<p>app']);
});
