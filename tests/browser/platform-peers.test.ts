import { chromium } from 'playwright-core';
import { expect, inject, it } from 'vitest';
import { listen } from '../../sandbox/serve/listen';
import { createRealPeers } from '../../sandbox/serve/real-peers';
import { repeatOver } from '../contracts/platform-peers';
import { serveModules } from './serve-modules';

it('keeps the contract of peer connections in a real browser', async () => {
  const [modules, machine, browser] = await Promise.all([serveModules(), listen(), chromium.connect(inject('browser'))]);
  const peers = createRealPeers();
  const call = repeatOver(peers);
  machine.answerWith(async ({ body }) => ({ status: 200, body: await call(new TextDecoder().decode(body)) }));
  try {
    const page = await browser.newPage();
    await page.goto(`${modules.url}/tests/browser/pages/peers-page.html`);
    expect(await page.evaluate(`keepContract(${JSON.stringify(machine.origin)})`)).toEqual([]);
  } finally {
    await browser.close();
    peers.close();
    await machine.close();
    await modules.stop();
  }
});
