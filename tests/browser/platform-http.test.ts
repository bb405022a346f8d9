import { chromium } from 'playwright-core';
import { expect, inject, it } from 'vitest';
import { serveHttp } from '../contracts/serve-http';
import { serveModules } from './serve-modules';

it('keeps the contract of HTTP in a real browser', async () => {
  const [modules, server, browser] = await Promise.all([serveModules(), serveHttp(), chromium.connect(inject('browser'))]);
  try {
    const page = await browser.newPage();
    await page.goto(`${modules.url}/tests/browser/pages/http-page.html`);
    expect(await page.evaluate(`keepContract(${JSON.stringify(server.url)})`)).toEqual([]);
  } finally {
    await browser.close();
    server.stop();
    await modules.stop();
  }
});
