// An answer streams into a long session while a slowed browser looks on: the whole core of the app beside a page that only reads the
// events and makes rows of them. Both hear the same words at the same time.
import { chromium, type Browser } from 'playwright-core';
import { wait } from '../lib/clock';
import type { SessionPen } from '../sandbox/engine/sessions/session-pen';
import { startSandbox } from '../sandbox/main';
import { listen } from '../sandbox/serve/listen';
import { realClock } from '../sandbox/serve/real-clock';
import { browserPath } from '../tests/browser/browser-path';
import type { LiveFigures } from '../tests/browser/pages/live-page';
import { serveModules } from '../tests/browser/serve-modules';
import type { Benchmark } from './benchmark';
import { slowDown } from './browser';

const PER_SECOND = 30;

/** 200 messages with 500 tool calls, about a megabyte; then an answer begins. */
function fill({ addMessage, startTool, endTool, now, read }: SessionPen, messages: number): void {
  const { id: sessionId } = read();
  for (let at = 0; at < messages; at++) {
    const id = `long_${at}`;
    const isAnswer = at % 2 === 1;
    const calls = isAnswer ? Array.from({ length: 5 }, (_, call) => `${id}_${call}`) : [];
    const text = `第 ${at} 条。${'What it says is not short at all, and goes on. '.repeat(isAnswer ? 130 : 10)}`;
    const parts = [{ id: 'p', kind: 'text', text }, ...calls.map((toolCallId) => ({ id: `p_${toolCallId}`, kind: 'tool', toolCallId }))];
    addMessage({ id, sessionId, role: isAnswer ? 'assistant' : 'user', createdAt: now(), parts });
    for (const toolCallId of calls) {
      startTool({ toolCallId, messageId: id, tool: 'read', title: `src/${toolCallId}.ts`, args: {}, status: 'running', startedAt: now() });
      endTool(toolCallId, { status: 'success', result: 'x'.repeat(500) });
    }
  }
}

async function openPage(browser: Browser, url: string) {
  const page = await browser.newPage();
  const devtools = await slowDown(page);
  await devtools.send('Performance.enable');
  await page.goto(url);
  return {
    run: <T>(expression: string) => page.evaluate<T>(expression),
    /** What opening the session has left behind would otherwise be cleared away during the answer, sometimes. */
    clean: () => devtools.send('HeapProfiler.collectGarbage'),
    /** Milliseconds that the page has worked since it was opened. */
    async workTime(): Promise<number> {
      const { metrics } = await devtools.send('Performance.getMetrics');
      return 1000 * (metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0);
    },
  };
}

export const benchmark: Benchmark = {
  about: 'an answer streams into a long session before a slowed browser',
  heavy: true,
  async run({ size, report }) {
    const executablePath = await browserPath();
    const [modules, { world, stop }, engine] = await Promise.all([
      serveModules(['zustand/vanilla', 'eventsource-parser']),
      startSandbox({ chores: 0, seed: 1 }),
      listen(),
    ]);
    const computer = world.computer('pc-studio');
    engine.answerWith(computer.engine.peer);
    const sessionId = computer.engine.sessions.all().find(({ busy }) => !busy)?.id ?? '';
    const pen = computer.engine.sessions.pen(sessionId);
    fill(pen, size(200, 10));
    // One browser each, so that both have a processor of their own.
    const browsers = await Promise.all([chromium.launch({ executablePath }), chromium.launch({ executablePath })]);
    try {
      const url = `${modules.url}/tests/browser/pages/live-page.html`;
      const [app, bare] = await Promise.all(browsers.map((browser) => openPage(browser, url)));
      if (app === undefined || bare === undefined) return;
      await app.run(`startApp(${JSON.stringify(world.settings)}, "pc-studio", "${sessionId}")`);
      await bare.run(`startBare("${engine.origin}", "${sessionId}")`);

      const id = 'answer';
      pen.addMessage({ id, sessionId, role: 'assistant', createdAt: pen.now(), parts: [{ id: 'p', kind: 'text', text: '好' }] }, true, {
        busy: true,
        turnStartedAt: pen.now(),
      });
      await wait(realClock, 3000);
      await Promise.all([app.clean(), bare.clean()]);
      const before = await Promise.all([app.workTime(), bare.workTime()]);
      await Promise.all([app.run('takeFigures()'), bare.run('takeFigures()')]);
      const seconds = size(60, 2);
      for (let piece = 0; piece < seconds * PER_SECOND; piece++) {
        pen.stream(id, 'p', 'text', `and ${piece} on `);
        await wait(realClock, 1000 / PER_SECOND);
      }
      await wait(realClock, 1000);
      const after = await Promise.all([app.workTime(), bare.workTime()]);
      const ours = await app.run<LiveFigures>('takeFigures()');
      const { text, page } = await bare.run<LiveFigures>('takeFigures()');
      if (ours.text !== text || text === '') throw new Error(`The two show different answers: ${ours.text.length} and ${text.length}`);

      const [app0, bare0] = before;
      const [app1, bare1] = after;
      report({ figure: 'rows made anew for one drawing', ours: ours.rows, goal: 1 });
      report({ figure: `work in ${seconds} s, ms`, ours: app1 - app0, peer: bare1 - bare0, goal: 1.5 });
      report({ figure: 'characters written in a second, beside the open page', ours: ours.written / seconds, peer: page, goal: 1 });
      report({ figure: 'longest block, ms', ours: ours.block, goal: 50 });
    } finally {
      await Promise.all(browsers.map((browser) => browser.close()));
      await Promise.all([engine.close(), modules.stop(), stop()]);
    }
  },
};
