import { expect, it } from 'vitest';
import { xiaohe } from '../../sandbox/people/who';
import { button, here, openAtHome, placeOf } from './app';

const samples = /打样小组/;

it('talks in groups: what is typed meanwhile stays, nothing of one reaches another, trouble moves nothing', async () => {
  const page = await openAtHome();
  const { faults, society } = here().world;
  await page.getByRole('button', { name: /^好友通知/ }).click();
  await page.getByRole('tab', { name: '群聊', exact: true }).click();
  const field = page.getByRole('textbox', { name: /^发群消息/ });
  const chip = button(page, '@Code Bot (AI Agent)');

  // The first group answers slowly; another one is opened before it does.
  const [group] = society.groups.of(xiaohe);
  if (group === undefined) throw new Error('no group');
  const letAnswer = faults.add({ path: `/friends/groups/${group.id}`, held: true });
  await page.getByRole('button', { name: samples }).click();
  await field.fill('给打样小组的话');
  await button(page, '返回群列表').click();
  await page.evaluate(`seen = ''; (function look() {
    if (document.querySelector('[aria-label="退出群聊"]')) seen += document.querySelector('#root').innerText;
    requestAnimationFrame(look);
  })()`);
  await page.getByRole('button', { name: /Tide chart/ }).click();
  await page.getByText('Shipping on Thursday!', { exact: true }).waitFor();
  letAnswer();
  await page.waitForTimeout(500);
  const seen = await page.evaluate('seen');
  expect(seen).toMatch('Shipping on Thursday!');
  expect(seen).not.toMatch(/打样小组|Code Bot|以第 3 页为准/);
  expect(await field.inputValue()).toBe('');
  await button(page, '返回群列表').click();

  await page.getByRole('button', { name: samples }).click();
  await expect.poll(() => field.inputValue()).toBe('给打样小组的话');
  await field.fill('');
  await chip.click();
  await chip.click();
  expect(await field.inputValue()).toBe('@CodeBot ');
  await field.press('End');
  await page.keyboard.type('再看一遍');
  const letSend = faults.add({ path: '/messages', method: 'POST', held: true });
  await button(page, '发送').click();
  await page.keyboard.type(' 还有颜色');
  letSend();
  await page
    .getByText('图纸的单位已经统一成毫米')
    .or(page.getByText(/^第 3 页的孔距/).nth(1))
    .waitFor();
  expect(await field.inputValue()).toBe('还有颜色');

  // Older messages leave the list while one reads, and one poll fails.
  const hear = (count: number, text: (at: number) => string) => {
    for (let at = 0; at < count; at++)
      society.groups.say(group, { text: text(at), senderAccountId: '1', senderName: '青', senderType: 'human' });
  };
  hear(100, (at) => `第 ${at} 句${'\n好'.repeat(9)}`);
  await page.getByText('第 99 句').waitFor();
  await page.mouse.move(200, 400);
  while ((await page.getByText('第 0 句').count()) === 0) await page.mouse.wheel(0, -50_000);
  await page.mouse.wheel(0, 100_000);
  await placeOf(page.getByText('第 99 句'));
  await page.mouse.wheel(0, -900);
  const message = page.getByText('第 96 句');
  const place = await placeOf(message);
  hear(30, (at) => `短 ${at}`);
  await page.getByText('短 29').waitFor();
  expect(await placeOf(message)).toBe(place);
  const mend = faults.add({ path: '/messages', method: 'GET', answer: { status: 502, body: '<html>' } });
  await page.getByText('HTTP 502').waitFor();
  expect(await placeOf(message)).toBe(place);
  mend();
  await page.getByText('HTTP 502').waitFor({ state: 'detached' });
  expect(await placeOf(message)).toBe(place);

  await page.getByRole('tab', { name: '好友', exact: true }).click();
  await page.getByText('搜索仅显示已有好友').waitFor();
  await page.getByRole('tab', { name: '群聊', exact: true }).click();
  expect([await placeOf(message), await field.inputValue()]).toEqual([place, '还有颜色']);

  // What is on its way arrives, whatever one looks at meanwhile.
  const letArrive = faults.add({ path: '/messages', method: 'POST', held: true });
  await button(page, '发送').click();
  await page.getByRole('tab', { name: '好友', exact: true }).click();
  letArrive();
  await expect.poll(() => group.messages.at(-1)?.text).toBe('还有颜色');
  await page.getByRole('tab', { name: '群聊', exact: true }).click();
  await page.getByText('还有颜色').last().waitFor();
  await expect.poll(() => field.inputValue()).toBe('');
  await field.fill('再说一句');

  society.groups.leave(group, xiaohe);
  await button(page, '发送').click();
  await page.getByText('你已不在群里').waitFor();
  expect(await field.inputValue()).toBe('再说一句');
  await page.goBack();
  await page.getByText('我的群聊 (1)').waitFor();
});
