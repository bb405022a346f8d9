import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { askSandbox, here, openAtHome, openHistory, openProfile, setOffline } from './app';

const input = (page: Page) => page.getByLabel('消息输入框');
const send = (page: Page) => page.getByRole('button', { name: '发送', exact: true });

/** On the home page, which knows its model. */
async function arrive() {
  const page = await openAtHome();
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  return page;
}

/** The computer hears of the new session only when that is called. */
const holdSession = () => here().world.faults.add({ method: 'POST', path: '/agent/sessions', times: 1, held: true });

/** How often a prompt has reached the computer, by whatever road, and under how many ids. */
async function arrivals(text: string) {
  const requests = (await (await askSandbox('GET', 'requests?computer=pc-studio&method=POST&path=/agent/sessions')).json()) as {
    path: string;
    body: string;
  }[];
  const sent = requests.map(({ path, body }) => ({ path, ...(JSON.parse(body) as { text?: string; clientRequestId: string }) }));
  const ids = new Set(sent.filter((request) => request.text === text).map(({ clientRequestId }) => clientRequestId));
  return { prompts: sent.filter((request) => request.text === text).length, ids: ids.size };
}

it('takes an idea to the computer in a new session, and is ready for the next', async () => {
  const page = await arrive();
  const home = page.url();
  await input(page).pressSequentially('给灯笼写一句话');
  await send(page).click();
  await page.waitForURL(/conversation\/ses/);
  await page.getByText('给灯笼写一句话').first().waitFor();
  expect(await arrivals('给灯笼写一句话')).toEqual({ prompts: 1, ids: 1 });
  await page.getByRole('button', { name: '返回', exact: true }).click();
  await page.waitForURL(home);
  await expect.poll(() => input(page).inputValue()).toBe('');
  // The browser remembers the page of a message that was sent long ago.
  await page.goto(new URL('/conversation/__pending__', home).href);
  await page.waitForURL(home);
});

it('becomes a session without touching the page in front, and is behind it', async () => {
  const page = await arrive();
  const letGo = holdSession();
  await input(page).pressSequentially('写一首灯笼的诗');
  await send(page).click();
  await page.waitForURL(/__pending__/);
  await openProfile(page);
  await page.waitForURL(/profile/);
  letGo();
  await expect.poll(async () => (await arrivals('写一首灯笼的诗')).prompts).toBe(1);
  expect(new URL(page.url()).search).toBe('');
  await page.goBack();
  await page.waitForURL(/conversation\/ses/);
  await page.getByText('写一首灯笼的诗').first().waitFor();
});

it('becomes a session behind the history that was opened meanwhile', async () => {
  const page = await arrive();
  const letGo = holdSession();
  await input(page).pressSequentially('写一首船的诗');
  await send(page).click();
  await page.getByRole('button', { name: '返回', exact: true }).waitFor();
  await openHistory(page);
  letGo();
  await page.waitForURL(/conversation\/ses/);
  // Longer than it takes to slide out.
  await page.waitForTimeout(500);
  expect(await page.getByRole('button', { name: '打开我的页面' }).count()).toBe(1);
});

it('has the text back when there is no network, to be changed or sent as it was', async () => {
  const page = await arrive();
  await input(page).pressSequentially('离线写的话');
  // The page of a conversation comes a moment after the first one.
  await page.waitForFunction(() => performance.getEntriesByType('resource').some(({ name }) => name.includes('later-pages')));
  await setOffline(true);
  await send(page).click();
  await page.getByText('发送失败').waitFor();
  await expect.poll(() => input(page).inputValue()).toBe('离线写的话');
  await setOffline(false);
  await page.reload();
  await expect.poll(() => input(page).inputValue()).toBe('离线写的话');
  await send(page).click();
  await page.waitForURL(/conversation\/ses/);
  expect(await arrivals('离线写的话')).toEqual({ prompts: 1, ids: 1 });

  await page.getByText('本轮耗时').waitFor();
  // The home page lies behind this one.
  const next = page.getByRole('textbox', { name: '消息输入框' });
  await next.pressSequentially('再说一句');
  await setOffline(true);
  await send(page).click();
  const why = page.getByText('手机当前没有网络，消息未发送，草稿已保留');
  await why.waitFor();
  await setOffline(false);
  await why.waitFor({ state: 'detached' });
  expect(await next.inputValue()).toBe('再说一句');
});

it('never sends twice what may have arrived', async () => {
  const page = await arrive();
  await askSandbox('POST', 'faults', { method: 'POST', path: '/prompt', times: 1, silent: true });
  await input(page).pressSequentially('只说一遍');
  await send(page).click();
  await page.waitForURL(/conversation\/ses/);
  expect(await arrivals('只说一遍')).toEqual({ prompts: 1, ids: 1 });
});
