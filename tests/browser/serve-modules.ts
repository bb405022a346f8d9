import { createViteServer } from 'vitest/node';

/**
 * Serves the project's files with their modules, so that a page under `tests/` can load any part of the app by itself.
 * `packages` names what such a page imports from outside.
 */
export async function serveModules(
  packages: readonly string[] = [],
): Promise<{ readonly url: string; readonly stop: () => Promise<void> }> {
  const server = await createViteServer({
    configFile: false,
    logLevel: 'error',
    cacheDir: 'node_modules/.cache/served-modules',
    resolve: { extensions: ['.web.ts', '.ts'] },
    optimizeDeps: { noDiscovery: true, include: [...packages] },
    server: { host: '127.0.0.1', port: 0, hmr: false, watch: null, headers: { 'Service-Worker-Allowed': '/' } },
  });
  await server.listen();
  const address = server.httpServer?.address();
  if (address === null || address === undefined || typeof address === 'string') throw new Error('The module server has no port.');
  return { url: `http://127.0.0.1:${address.port}`, stop: () => server.close() };
}
