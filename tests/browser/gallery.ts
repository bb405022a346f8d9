import { chromium, type CDPSession, type Page } from 'playwright-core';
import { afterAll, beforeAll, inject } from 'vitest';
import { beSlow } from './app';
import { serveGallery } from './serve-gallery';

/** The gallery's specimens as pages, for one file of tests. */
export function createGallery(mode: 'development' | 'production' = 'development') {
  let gallery: Awaited<ReturnType<typeof serveGallery>>;
  let page: Page;
  let devtools: CDPSession;

  beforeAll(async () => {
    gallery = await serveGallery(mode);
    const browser = await chromium.connect(inject('browser'));
    page = await browser.newPage({ viewport: { width: 390, height: 844 }, locale: 'zh-CN' });
    devtools = await page.context().newCDPSession(page);
    await beSlow(devtools);
  });
  afterAll(async () => {
    await page.close();
    await gallery.stop();
  });

  return {
    /** With empty storage. */
    async open(specimen: string): Promise<{ readonly page: Page; readonly devtools: CDPSession }> {
      // What the last page saves as it leaves is there before.
      await page.goto('about:blank');
      await devtools.send('Storage.clearDataForOrigin', { origin: new URL(gallery.url).origin, storageTypes: 'all' });
      await gallery.show(page, specimen);
      return { page, devtools };
    },
  };
}
