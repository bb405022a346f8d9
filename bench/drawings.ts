// How long a reader waits for formulas and diagrams on a slow phone, beside the same engines in a page that holds nothing else.
import { readFileSync } from 'node:fs';
import { createServer, type Server } from 'node:http';
import { createRequire } from 'node:module';
import type { AddressInfo } from 'node:net';
import { dirname, extname, join } from 'node:path';
import type { Browser } from 'playwright-core';
import { buildScripts } from '../tests/conversation/build-script';
import type { DrawingsPage } from '../tests/conversation/drawings-page';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';
import { launchBrowser, slowDown } from './browser';

declare const drawings: DrawingsPage;

const require = createRequire(import.meta.url);
const { resolve } = require;
const makeDrawingEngines = require('../scripts/drawing-engines.cjs') as () => void;
const katex = dirname(resolve('katex'));
const mermaid = dirname(resolve('mermaid'));

const types: Readonly<Record<string, string>> = { '.js': 'text/javascript', '.css': 'text/css', '.woff2': 'font/woff2' };

async function serve(): Promise<Server> {
  makeDrawingEngines();
  const scripts = await buildScripts('tests/conversation/drawings-page.tsx');
  const [first = ''] = scripts.keys();
  const bare = (head: string) => `<!doctype html><meta charset="utf-8">${head}<div id="place"></div>`;
  const server = createServer(({ url = '' }, reply) => {
    const answer = (body: string | Buffer, type = 'text/html') => {
      reply.setHeader('content-type', type).end(body);
    };
    const type = types[extname(url)];
    if (url === '/app') answer(bare(`<script type="module" src="/${first}"></script>`));
    else if (url === '/bare') answer(bare(''));
    else if (scripts.has(url.slice(1))) answer(scripts.get(url.slice(1)) ?? '', type);
    else if (url.startsWith('/~drawing/')) answer(readFileSync(join('public', url)), type);
    else if (url.startsWith('/katex/')) answer(readFileSync(join(katex, url.slice(7))), type);
    else if (url === '/mermaid.js') answer(readFileSync(join(mermaid, 'mermaid.min.js')), type);
    else reply.writeHead(404).end();
  });
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  return server;
}

const formula = (at: number) => `\\sum_{k=1}^{${at}} \\frac{\\lambda_k}{\\mu - \\sqrt{x_k}}`;
const diagram = 'flowchart TD\n  A[顾客] --> B{有货?}\n  B -->|有| C[付款]\n  B -->|没有| D[通知]';

export const benchmark: Benchmark = {
  about: 'the first formula, the first diagram and twenty formulas in a slow browser, beside the bare engines',
  heavy: true,
  async run({ size, report }) {
    const server = await serve();
    const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
    const browser = await launchBrowser();
    const open = async (path: string, from: Browser) => {
      const context = await from.newContext({ viewport: { width: 390, height: 844 } });
      const page = await context.newPage();
      await page.goto(url + path, { waitUntil: 'load' });
      await slowDown(page);
      return page;
    };
    const ours = async (kind: 'display' | 'diagram', sources: readonly string[]) => {
      const page = await open('/app', browser);
      const took = await page.evaluate(
        (all) => drawings.draw(all),
        sources.map((source) => ({ kind, source })),
      );
      await page.context().close();
      return took;
    };
    /** The scripts of a page that has nothing else to do. */
    const bare = async (script: string) => {
      const page = await open('/bare', browser);
      const took = await page.evaluate<number>(`(async () => {
        const load = (tag, parts) => new Promise((onload) => document.head.append(Object.assign(document.createElement(tag), { ...parts, onload })));
        const start = performance.now();
        ${script}
        await document.fonts.ready;
        return performance.now() - start;
      })()`);
      await page.context().close();
      return took;
    };
    const typeset = (sources: readonly string[]) => `
      await Promise.all([load('script', { src: '/katex/katex.min.js' }), load('link', { rel: 'stylesheet', href: '/katex/katex.min.css' })]);
      for (const source of ${JSON.stringify(sources)}) katex.render(source, place.appendChild(document.createElement('div')), { displayMode: true });`;
    const draw = `
      await load('script', { src: '/mermaid.js' });
      place.innerHTML = (await (mermaid.default ?? mermaid).render('g', ${JSON.stringify(diagram)})).svg;`;
    const twenty = Array.from({ length: 20 }, (_, at) => formula(at + 1));
    const figures = [
      ['milliseconds until the first formula stands', () => ours('display', [formula(9)]), () => bare(typeset([formula(9)]))],
      ['milliseconds until the first diagram stands', () => ours('diagram', [diagram]), () => bare(draw)],
      ['milliseconds until twenty formulas stand', () => ours('display', twenty), () => bare(typeset(twenty))],
    ] as const;
    try {
      for (const [figure, app, page] of figures) {
        const times = { app: [] as number[], page: [] as number[] };
        for (let round = 0; round < size(7, 1); round++) {
          times.app.push(await app());
          times.page.push(await page());
        }
        report({ figure, ours: middle(times.app), peer: middle(times.page), goal: 1.4 });
      }
    } finally {
      await browser.close();
      server.close();
    }
  },
};
