import { expect, it } from 'vitest';
import { xiaohe } from '../../sandbox/people/who';
import { button, here, openAtHome } from './app';

const samples = /打样小组/;

it('talks in groups: what is typed meanwhile stays, nothing of one reaches another, trouble moves nothing', async () => {
  const page = await openAtHome();
  const { faults, society } = here().world;
  await page.getByRole('button', { name: /^好友通知/ }).click();
  await page.getByRole('tab', { name: '群聊', exact: true }).click();
  const field = page.getByRole('textbox', { name: /^发群消息/ });
  const chip = button(page, '@Code Bot (AI Agent)');

  // The first group answers slowly; another one is opened before it does.
  faults.add({ path: '/friends/groups/', times: 2, replyMs: 1500 });
  await page.getByRole('button', { name: samples }).click();
  await field.fill('给打样小组的话');
  await button(page, '返回群列表').click();
  await page.evaluate(`seen = ''; (function look() {
    if (document.querySelector('[aria-label="退出群聊"]')) seen += document.querySelector('#root').innerText;
    requestAnimationFrame(look);
  })()`);
  await page.getByRole('button', { name: /Tide chart/ }).click();
  await page.waitForTimeout(2500);
  const seen = await page.evaluate('seen');
  expect(seen).toMatch('Shipping on Thursday!');
  expect(seen).not.toMatch(/打样小组|Code Bot|以第 3 页为准/);
  expect(await field.inputValue()).toBe('');
  await button(page, '返回群列表').click();

  await page.getByRole('button', { name: samples }).click();
  expect(await field.inputValue()).toBe('给打样小组的话');
  await field.fill('');
  await chip.click();
  await chip.click();
  expect(await field.inputValue()).toBe('@CodeBot ');
  await field.press('End');
  await page.keyboard.type('再看一遍');
  faults.add({ path: '/messages', method: 'POST', times: 1, replyMs: 800 });
  await button(page, '发送').click();
  await page.keyboard.type(' 还有颜色');
  await page
    .getByText('图纸的单位已经统一成毫米')
    .or(page.getByText(/^第 3 页的孔距/).nth(1))
    .waitFor();
  expect(await field.inputValue()).toBe('还有颜色');

  // Older messages leave the list while one reads, and one poll fails.
  const [group] = society.groups.of(xiaohe);
  if (group === undefined) throw new Error('no group');
  const hear = (count: number, text: (at: number) => string) => {
    for (let at = 0; at < count; at++)
      society.groups.say(group, { text: text(at), senderAccountId: '1', senderName: '青', senderType: 'human' });
  };
  const scroll = async (by: number) => {
    await page.mouse.wheel(0, by);
    await page.waitForTimeout(300);
  };
  hear(100, (at) => `第 ${at} 句${'\n好'.repeat(9)}`);
  await page.getByText('第 99 句').waitFor();
  await page.mouse.move(200, 400);
  while ((await page.getByText('第 0 句').count()) === 0) await scroll(-50_000);
  await scroll(100_000);
  await scroll(-900);
  const message = page.getByText('第 96 句');
  const place = await message.boundingBox();
  expect(place).not.toBeNull();
  hear(30, (at) => `短 ${at}`);
  await page.getByText('短 29').waitFor();
  expect(await message.boundingBox()).toEqual(place);
  faults.add({ path: '/messages', method: 'GET', times: 1, answer: { status: 502, body: '<html>' } });
  await page.getByText('HTTP 502').waitFor();
  expect(await message.boundingBox()).toEqual(place);
  await page.getByText('HTTP 502').waitFor({ state: 'detached' });
  expect(await message.boundingBox()).toEqual(place);

  await page.getByRole('tab', { name: '好友', exact: true }).click();
  await page.getByText('搜索仅显示已有好友').waitFor();
  await page.getByRole('tab', { name: '群聊', exact: true }).click();
  await page.waitForTimeout(500);
  expect([await message.boundingBox(), await field.inputValue()]).toEqual([place, '还有颜色']);

  // What is on its way arrives, whatever one looks at meanwhile.
  faults.add({ path: '/messages', method: 'POST', times: 1, delayMs: 500 });
  await button(page, '发送').click();
  await page.getByRole('tab', { name: '好友', exact: true }).click();
  await page.waitForTimeout(1000);
  await page.getByRole('tab', { name: '群聊', exact: true }).click();
  await page.getByText('还有颜色').last().waitFor();
  expect(await field.inputValue()).toBe('');
  await field.fill('再说一句');

  society.groups.leave(group, xiaohe);
  await button(page, '发送').click();
  await page.getByText('你已不在群里').waitFor();
  expect(await field.inputValue()).toBe('再说一句');
  await page.goBack();
  await page.getByText('我的群聊 (1)').waitFor();
}, 60_000);
