// What large files cost. On its way to the computer: one of 200 MB beside a bare request with the same bytes to somebody who keeps them
// as the computer does, and what the page holds of it in its memory meanwhile. On the phone's shelf: nothing when the app starts.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Browser, Page } from 'playwright-core';
import { startSandbox, type Sandbox } from '../sandbox/main';
import { middle } from '../tests/middle';
import type { Benchmark, Measuring } from './benchmark';
import { buildApp, launchBrowser, phoneScreen } from './browser';
import { signIn, workUntilText } from './start';

const MB = 1_048_576;

/** Milliseconds of one POST. */
async function sendBare(page: Page, bytes: number): Promise<number> {
  const server = createServer((request, reply) => {
    if (request.method === 'OPTIONS') reply.setHeader('access-control-allow-headers', '*');
    reply.setHeader('access-control-allow-origin', '*');
    const pieces: Buffer[] = [];
    request
      .on('data', (piece: Buffer) => pieces.push(piece))
      .on('end', () => {
        Buffer.allocUnsafe(bytes).set(Buffer.concat(pieces));
        reply.end('kept');
      });
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  try {
    return await page.evaluate(
      async ([to, size]) => {
        const body = new Blob([new Uint8Array(size)]);
        const start = performance.now();
        await (await fetch(to, { method: 'POST', body })).text();
        return performance.now() - start;
      },
      [url, bytes] as const,
    );
  } finally {
    server.close();
  }
}

/** Lets the app send the file. Answers how long its parts travelled, and the most megabytes that its scripts held meanwhile. */
async function sendWithApp(page: Page, file: string, world: Sandbox['world']) {
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('Performance.enable');
  await page.getByRole('button', { name: '添加附件' }).click();
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: '文件' }).click();
  await (await chooser).setFiles(file);
  const seen = (path: string) => world.log.find({ path }).length;
  const before = { begun: seen('/upload/init'), done: seen('/upload/complete') };
  await page.evaluate(() => {
    performance.clearResourceTimings();
  });
  let most = 0;
  while (seen('/upload/complete') === before.done) {
    await page.waitForTimeout(20);
    if (seen('/upload/init') === before.begun) continue;
    const { metrics } = await devtools.send('Performance.getMetrics');
    most = Math.max(most, (metrics.find(({ name }) => name === 'JSHeapUsedSize')?.value ?? 0) / MB);
  }
  const took = await page.evaluate(() => {
    const parts = performance.getEntriesByType('resource').filter(({ name }) => name.includes('/upload/chunk'));
    return Math.max(...parts.map(({ startTime, duration }) => startTime + duration)) - Math.min(...parts.map(({ startTime }) => startTime));
  });
  return { took, most };
}

/** Puts files on the shelf as the app would. */
const fillShelf = (page: Page, megabytes: number) =>
  page.evaluate(async (count) => {
    const database = await new Promise<IDBDatabase>((resolve) => {
      const request = indexedDB.open('large-files', 1);
      request.onupgradeneeded = () => {
        for (const store of ['entries', 'pieces']) request.result.createObjectStore(store);
      };
      request.onsuccess = () => {
        resolve(request.result);
      };
    });
    for (let at = 0; at < count; at += 4) {
      const transaction = database.transaction(['entries', 'pieces'], 'readwrite');
      transaction.objectStore('entries').put({ id: `${at}`, size: 4_194_304 }, `file:///large/orvo-assets/${at}`);
      transaction.objectStore('pieces').put(new Blob([new Uint8Array(4_194_304)]), [`${at}`, 0]);
      await new Promise((resolve) => {
        transaction.oncomplete = resolve;
      });
    }
    database.close();
  }, megabytes);

async function measureStart(browser: Browser, sandbox: Sandbox, { size, report }: Measuring) {
  const [full, empty] = [await browser.newContext(phoneScreen), await browser.newContext(phoneScreen)];
  for (const context of [full, empty]) await signIn(context, sandbox);
  const page = await full.newPage();
  await page.goto(sandbox.url);
  await fillShelf(page, size(500, 4));
  await page.close();
  sandbox.world.faults.add({ silent: true });
  const times = { full: [] as number[], empty: [] as number[] };
  for (let round = 0; round < size(15, 1); round++) {
    times.full.push(await workUntilText(browser, full, sandbox.url, 'lantern-shop'));
    times.empty.push(await workUntilText(browser, empty, sandbox.url, 'lantern-shop'));
  }
  const megabytes = `${size(500, 4)} MB on the shelf`;
  report({
    figure: `milliseconds of work until the first saved data, with ${megabytes}`,
    ours: middle(times.full),
    peer: middle(times.empty),
    goal: 1.15,
  });
}

export const benchmark: Benchmark = {
  about: 'a large file on its way to the computer, beside one bare request; the start of an app that keeps many',
  heavy: true,
  async run(measuring) {
    const { size, report } = measuring;
    const folder = mkdtempSync(join(tmpdir(), 'files-'));
    const app = buildApp(join(folder, 'app'));
    const bytes = size(200, 1) * MB;
    const file = join(folder, 'plan.zip');
    const browser = await launchBrowser();
    const sandbox = await startSandbox({ app, seed: 1 });
    try {
      const context = await browser.newContext(phoneScreen);
      await signIn(context, sandbox);
      const page = await context.newPage();
      await page.goto(sandbox.url);
      await page.getByRole('button', { name: '添加附件' }).waitFor();
      await page.waitForTimeout(1500);
      // What other programs take from the machine differs from round to round, the work does not: so the best of each counts.
      const best = { ours: Infinity, bare: Infinity };
      let most = 0;
      for (let round = 1; round <= size(5, 1); round++) {
        best.bare = Math.min(best.bare, await sendBare(page, bytes));
        // The computer takes the same file once.
        writeFileSync(file, new Uint8Array(bytes).fill(round, 0, 1));
        const sent = await sendWithApp(page, file, sandbox.world);
        best.ours = Math.min(best.ours, sent.took);
        most = Math.max(most, sent.most);
      }
      report({ figure: 'megabytes that the scripts hold while it travels', ours: most, goal: 30 });
      report({ figure: `milliseconds for ${bytes / MB} MB to the computer`, ours: best.ours, peer: best.bare, goal: 1.5 });
      await context.close();
      await measureStart(browser, sandbox, measuring);
    } finally {
      await browser.close();
      await sandbox.stop();
      rmSync(folder, { recursive: true });
    }
  },
};
