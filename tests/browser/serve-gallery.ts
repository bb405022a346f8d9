import type { Page } from 'playwright-core';
import { createViteServer } from 'vitest/node';

/** Serves the gallery; in production without the checks of development, as users would get it. */
export async function serveGallery(mode: 'development' | 'production') {
  const { NODE_ENV } = process.env;
  // Packages are built when a page first asks for them, and look at this.
  process.env['NODE_ENV'] = mode;
  const server = await createViteServer({
    configFile: 'tests/gallery/vite.config.ts',
    mode,
    cacheDir: `node_modules/.cache/gallery-${mode}`,
    logLevel: 'error',
    server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
  });
  await server.listen();
  const url = server.resolvedUrls?.local[0] ?? '';
  return {
    url,
    async stop() {
      process.env['NODE_ENV'] = NODE_ENV;
      await server.close();
    },
    /** Shows a specimen. The first pages of a fresh clone may come before all packages are ready. */
    async show(page: Page, specimen: string): Promise<void> {
      for (let attempt = 1; ; attempt++) {
        await page.goto('about:blank');
        await page.goto(`${url}#${specimen}`);
        try {
          await page.locator('#root > *').first().waitFor({ timeout: 10_000 });
          return;
        } catch (error) {
          if (attempt === 4) throw error;
        }
      }
    },
  };
}
