// From the press on "send" to what the user sees of it, in a long session and a slowed browser; and the request itself beside the same
// one by hand.
import type { Browser } from 'playwright-core';
import type { SessionPen } from '../sandbox/engine/sessions/session-pen';
import { startSandbox, type Sandbox } from '../sandbox/main';
import { signIn } from '../tests/browser/app';
import { openSession } from '../tests/browser/kill-while-sending';
import type { sendPage } from '../tests/browser/pages/send-page';
import { serveModules } from '../tests/browser/serve-modules';
import { middle } from '../tests/middle';
import type { Benchmark, Measuring } from './benchmark';
import { buildApp, launchBrowser, slowDown } from './browser';

/** Two messages in turn; each answer shows as twenty rows. */
function fill({ addMessage, now, read }: SessionPen, messages: number): void {
  for (let at = 0; at < messages; at++) {
    const isAnswer = at % 2 === 1;
    const parts = Array.from({ length: isAnswer ? 20 : 1 }, (_, part) => ({
      id: `p_${part}`,
      kind: 'text',
      text: `第 ${at}.${part} 句。说来话长。`,
    }));
    addMessage({ id: `long_${at}`, sessionId: read().id, role: isAnswer ? 'assistant' : 'user', createdAt: now(), parts });
  }
}

/** Notes when the computer's history was read. */
const watchHistory = `const ask = globalThis.fetch;
globalThis.fetch = async (request, options) => {
  const reply = await ask(request, options);
  if (String(request.url ?? request).includes('work-batch')) globalThis.alignedAt = performance.now();
  return reply;
};`;

/** Runs in the page: notes when the button has changed, and when the bubble stands. */
const watchPress = `globalThis.watchPress = (text) => new Promise((resolve) => {
  const told = {};
  let pressed = 0;
  let button;
  const watcher = new MutationObserver((changes) => {
    if (pressed === 0) return;
    if (told.button === undefined && button.getAttribute('aria-busy') === 'true') told.button = performance.now() - pressed;
    if (!changes.some(({ addedNodes }) => [...addedNodes].some((node) => node.textContent.includes(text)))) return;
    told.bubble = performance.now() - Math.max(pressed, globalThis.alignedAt ?? 0);
    watcher.disconnect();
    resolve(told);
  });
  watcher.observe(document.body, { subtree: true, childList: true, attributes: true, characterData: true });
  addEventListener('click', (event) => { pressed = event.timeStamp; button = event.target.closest('[role=button]'); }, { capture: true, once: true });
});`;

async function measurePresses(browser: Browser, { world, url }: Sandbox, { size, report }: Measuring): Promise<void> {
  const { sessions } = world.computer('pc-studio').engine;
  const long = sessions.all().find(({ busy }) => !busy);
  if (long === undefined) throw new Error('no session rests');
  fill(sessions.pen(long.id), 50);
  const page = await browser.newPage({ viewport: { width: 412, height: 800 }, locale: 'zh-CN' });
  await page.addInitScript(watchHistory);
  await page.goto(url);
  await signIn(page, '13800138001');
  await page.getByRole('button', { name: /晓禾的工作电脑/ }).click();
  await openSession(page, long.title);
  await page.waitForTimeout(2000);
  await page.evaluate(watchPress);
  await slowDown(page);
  const took = { button: [] as number[], bubble: [] as number[] };
  for (let round = 1; round <= size(9, 1); round++) {
    const text = `压一下 ${round}`;
    await page.getByRole('textbox', { name: '消息输入框' }).fill(text);
    await page.waitForTimeout(500);
    const told = page.evaluate(`watchPress('${text}')`) as Promise<{ readonly button?: number; readonly bubble: number }>;
    await page.getByRole('button', { name: /^发送/ }).click();
    const { button = Infinity, bubble } = await told;
    took.button.push(button);
    took.bubble.push(bubble);
    await page.waitForTimeout(1500);
  }
  report({ figure: 'milliseconds from the press to the changed button, 500 rows', ours: middle(took.button), goal: 50 });
  report({ figure: "milliseconds from there, or from the computer's history, to the bubble", ours: middle(took.bubble), goal: 50 });
}

export const benchmark: Benchmark = {
  about: 'a press on “send” in a long session and a slowed browser, and its request beside the same one by hand',
  heavy: true,
  async run(measuring) {
    const modules = await serveModules(['zustand', 'zustand/vanilla']);
    const sandbox = await startSandbox({ app: buildApp('dist-web'), seed: 1, chores: 0, speed: 50 });
    const browser = await launchBrowser();
    try {
      await measurePresses(browser, sandbox, measuring);
      const page = await browser.newPage();
      await page.goto(`${modules.url}/tests/browser/pages/send-page.html`);
      await page.waitForFunction('globalThis.measureRequests');
      const rounds = measuring.size(40, 3);
      const measured = await page.evaluate(`measureRequests(${JSON.stringify(sandbox.world.settings)}, ${rounds})`);
      const { ours, bare } = measured as Awaited<ReturnType<typeof sendPage.measureRequests>>;
      measuring.report({ figure: 'milliseconds of the request', ours: middle(ours), peer: middle(bare), goal: 1.3 });
    } finally {
      await browser.close();
      await sandbox.stop();
      await modules.stop();
    }
  },
};
