import { chromium, type CDPSession, type Page } from 'playwright-core';
import { afterAll, beforeAll, inject } from 'vitest';
import { createViteServer } from 'vitest/node';

/** The gallery's specimens as pages, for one file of tests. */
export function createGallery() {
  let url: string;
  let page: Page;
  let devtools: CDPSession;
  const stops: (() => Promise<void>)[] = [];

  beforeAll(async () => {
    const server = await createViteServer({
      configFile: 'tests/gallery/vite.config.ts',
      logLevel: 'error',
      server: { host: '127.0.0.1', port: 0, hmr: false, watch: null },
    });
    stops.push(() => server.close());
    await server.listen();
    url = server.resolvedUrls?.local[0] ?? '';
    const browser = await chromium.connect(inject('browser'));
    page = await browser.newPage({ viewport: { width: 390, height: 844 }, locale: 'zh-CN' });
    stops.push(() => page.close());
    devtools = await page.context().newCDPSession(page);
  }, 60_000);
  afterAll(async () => {
    for (const stop of stops.reverse()) await stop();
  });

  return {
    /** With empty storage. */
    async open(specimen: string): Promise<{ readonly page: Page; readonly devtools: CDPSession }> {
      await devtools.send('Storage.clearDataForOrigin', { origin: new URL(url).origin, storageTypes: 'all' });
      await page.goto('about:blank');
      await page.goto(`${url}#${specimen}`);
      return { page, devtools };
    },
  };
}
