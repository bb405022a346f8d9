/*
 * Runs the start script as a child process on two free ports, waits for the line that says it is
 * up, and then walks a browser from signing in to the app desktop. The child's error output
 * doubles as the alarm: when it ends, the wait fails with its words. Whatever happens, the child
 * is killed at the end.
 */
import { spawn } from 'node:child_process';
import { text } from 'node:stream/consumers';
import { expect, it } from 'vitest';
import { freePort } from '../../scripts/free-port';
import { button, openBrowser, openHistory, signIn } from './app';

it('opens with npm start, and so do the pages that come later', async () => {
  const [PORT, SANDBOX_PORT] = [String(await freePort()), String(await freePort())];
  const program = spawn(process.execPath, ['--import', 'tsx', 'scripts/start.ts'], {
    env: { ...process.env, PORT, SANDBOX_PORT, NODE_ENV: 'development' },
  });
  // The text is complete only when the stream closes, so a warning from a running program fails
  // nothing, while a program that dies early ends the wait below.
  const failed = text(program.stderr).then((words) => {
    throw new Error(words);
  });
  try {
    const ready = new Promise<void>((resolve) => {
      program.stdout.on('data', (said: Buffer) => {
        if (said.includes('Ctrl-C ends everything')) resolve();
      });
    });
    await Promise.race([ready, failed]);
    const page = await openBrowser();
    await page.goto(`http://orvo.localhost:${PORT}`);
    await signIn(page, '13800138001');
    await page.getByRole('button', { name: /晓禾的工作电脑/ }).click();
    await openHistory(page);
    await button(page, '打开应用桌面').click();
    await expect.poll(() => page.getByRole('button', { name: /泡茶计时/ }).isVisible()).toBe(true);
  } finally {
    program.kill();
    // Killing the child closes its error output, which makes this promise reject. Waiting here
    // lets the stream end and keeps that expected rejection from going unhandled.
    await failed.catch(() => undefined);
  }
});
