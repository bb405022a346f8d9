import { randomUUID } from 'node:crypto';
import { createServer } from 'node:net';
import { chromium, type Frame, type Page } from 'playwright-core';
import { expect, inject, it } from 'vitest';
import { clock } from '../../src/platform/clock';
import { createSites } from '../../src/platform/sites/serve-sites';
import { expectedOfSite, readMadeUpSite } from '../contracts/made-up-site';
import { serveModules } from './serve-modules';

const newName = () => randomUUID().replaceAll('-', '');
const resultIn = (frame: Page | Frame) => frame.waitForFunction('globalThis.result').then((found) => found.jsonValue());

it('serves pages from inside the app, each as an origin of its own, over sockets and through a worker', async () => {
  const [modules, browser] = await Promise.all([serveModules(), chromium.connect(inject('browser'))]);
  try {
    const page = await browser.newPage();
    const server = createSites({ clock, createServer, newName });
    const [site, other] = [await server.open(readMadeUpSite), await server.open(readMadeUpSite)];
    await page.goto(`${site.origin}/index.html?other=${other.origin}#/notes`);
    expect(await resultIn(page)).toEqual(expectedOfSite);
    expect((await fetch(`${site.media}/data.json`)).status).toBe(200);
    site.close();
    expect((await fetch(`${site.media}/data.json`)).status).toBe(404);

    await page.goto(`${modules.url.replace('127.0.0.1', 'orvo.localhost')}/tests/browser/pages/sites-page.html`);
    const origin = (await page.evaluate('show()')) as string;
    const shown = () => page.frames().find((frame) => frame.url().startsWith(`${origin}/index.html`));
    await expect.poll(shown).toBeDefined();
    const frame = shown();
    if (frame === undefined) throw new Error('The page was not shown.');
    expect(await resultIn(frame)).toEqual(expectedOfSite);

    // A worker that has rested finds its way to the app again.
    const devtools = await page.context().newCDPSession(page);
    await devtools.send('ServiceWorker.enable');
    await devtools.send('ServiceWorker.stopAllWorkers');
    expect(await frame.evaluate(() => fetch('/data.json').then((reply) => reply.json()))).toEqual({ n: 7 });

    // A link from elsewhere could leave cookies for the app's name, if it had a script run at one beside it.
    const link = `${modules.url.replace('127.0.0.1', `${newName()}.orvo.localhost`)}/~site/index.html#javascript:alert()`;
    await page.goto(link);
    const addressWithin = () => page.evaluate(() => document.querySelector('iframe')?.src);
    await expect.poll(addressWithin).toBe(`${new URL(link).origin}/avascript:alert()`);
  } finally {
    await browser.close();
    await modules.stop();
  }
});
