import { deepEqual, ok } from 'node:assert/strict';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { startSandbox, type Sandbox } from '../../sandbox/main';
import { signIn } from './app';
import { awaitKill, withProfile } from './killable-browser';

/** From the press on "send" to the answer of the computer and beyond. */
const LONGEST_WAIT_MS = 400;

const composerOf = (page: Page) => page.getByRole('textbox', { name: '消息输入框' });

export async function openSession(page: Page, title: string): Promise<void> {
  await page.getByRole('button', { name: '打开历史会话抽屉' }).click();
  await page.getByText(title).last().click();
  await page.waitForURL('**/conversation/**');
}

/** How often the computer has taken the prompt. */
const takenBy = ({ world }: Sandbox, text: string) =>
  world
    .computer('pc-studio')
    .engine.sessions.all()
    .flatMap(({ items, queue }) => [
      ...items.flatMap(({ message }) => message.parts.map((part) => part.text)),
      ...queue.map((entry) => entry.text),
    ])
    .filter((said) => said === text).length;

const killOnce = (sandbox: Sandbox, session: string, kill: number) =>
  withProfile(sandbox.addressOf('orvo'), async (openPage) => {
    const text = `第 ${kill} 句`;
    const before = await openPage();
    await signIn(before.page, '13800138001');
    await before.page.getByRole('button', { name: /晓禾的工作电脑/ }).click();
    await openSession(before.page, session);
    await composerOf(before.page).fill(text);
    await pause(300);
    await before.page.getByRole('button', { name: '发送' }).click();
    await awaitKill(kill, LONGEST_WAIT_MS);
    await before.kill();

    const { page } = await openPage();
    await openSession(page, session);
    const bubble = page.getByText(text, { exact: true });
    const isWritten = async () => (await composerOf(page).inputValue()) === text;
    await pause(1500);
    const taken = takenBy(sandbox, text);
    ok(taken <= 1, `“${text}” was taken ${taken} times`);
    if (taken === 1) {
      await bubble.first().waitFor();
      return;
    }
    if (await isWritten()) await page.getByRole('button', { name: '发送' }).click();
    else await bubble.click();
    for (let waited = 0; waited < 50 && takenBy(sandbox, text) === 0; waited++) await pause(100);
    deepEqual(takenBy(sandbox, text), 1, `“${text}” can be sent after the start`);
  });

/** Kills a real browser again and again while the built app sends a prompt. It has arrived once, or can be sent after the start. */
export async function killWhileSending(kills: number): Promise<void> {
  const sandbox = await startSandbox({ app: 'dist-web', chores: 0, speed: 50 });
  const resting = sandbox.world
    .computer('pc-studio')
    .engine.sessions.all()
    .find(({ busy }) => !busy);
  try {
    for (let kill = 1; kill <= kills; kill++) await killOnce(sandbox, resting?.title ?? '', kill);
  } finally {
    await sandbox.stop();
  }
}
