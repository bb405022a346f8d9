import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { withPerson } from '../../sandbox/people/post';
import { mara, xiaohe, zhou } from '../../sandbox/people/who';
import { encodeShareRequestCard } from '../../shared/friends/share-card';
import { askSandbox, button, here, open, openAtHome, openBrowser, signIn, untilKept, untilNextTap } from './app';

async function openTalks(computer = '晓禾的工作电脑'): Promise<Page> {
  const page = await open();
  await signIn(page, '13800138001');
  await page.getByText(computer).first().click();
  await page.getByRole('button', { name: /^好友通知/ }).click();
  await page.getByRole('tab', { name: '消息' }).click();
  return page;
}
const field = (page: Page) => page.getByRole('textbox', { name: '发送消息…' });
const press = (id: string) => askSandbox('POST', `switches/${id}`);

it('is one conversation, whichever computer sleeps', async () => {
  const page = await openTalks();
  const line = (words: string) => page.getByRole('button', { name: new RegExp(`^老周（木工），${words}`) });
  const said = (text: string) => page.getByText(text, { exact: true }).last();
  await line('样品好了.*，1 条未读$').click();
  await said('样品好了，漆还要晾一天。').waitFor();
  // At home letters go through the cloud.
  expect(await page.getByText('端到端加密').count()).toBe(0);
  await field(page).fill('还没写完');
  await button(page, '返回').click();
  await line('').click();
  await expect.poll(() => field(page).inputValue()).toBe('还没写完');

  await press('pc-studio-awake');
  await page.getByText('电脑未连接，连接后显示更多消息').waitFor();
  await said('样品好了，漆还要晾一天。').waitFor();
  await button(page, '发送').click();
  // He answers by himself, and nobody has to look for it.
  await said('行，周末我送过去。').waitFor();

  // The list stays, and what has come since is read already.
  await button(page, '返回').click();
  await page.getByText('暂时无法同步，显示上次结果').waitFor();
  await line('行，周末我送过去。，[^，]*$').waitFor();
  await page.getByRole('button', { name: /^Mara Lindqvist，顺便说一句.*，1 条未读$/ }).waitFor();

  const { cards, post } = here().world.society;
  post.write(zhou, xiaohe, '一封信');
  cards.send({ from: zhou, to: [xiaohe], type: 'text', text: '一张卡片', payload: '', lastsMs: 0 });
  await press('pc-studio-awake');
  await page.getByRole('button', { name: /点此重新连接/ }).click();
  await button(page, '重试连接').click();
  await line('.*，2 条未读$').click();
  for (const text of ['还没写完', '行，周末我送过去。', '一封信', '一张卡片']) await said(text).waitFor();
  await untilNextTap(page);
  await button(page, '返回').click();
  await line('[^，]*，[^，]*$').click();
  await field(page).fill('给下次打开的');
  await untilKept(page, '给下次打开的');
  await page.reload();
  await expect.poll(() => field(page).inputValue()).toBe('给下次打开的');

  here().world.account.tokens.revoke(xiaohe);
  await page.reload();
  await button(page, '去登录').click();
  await page.getByRole('textbox', { name: '手机号' }).waitFor();
});

it('has each word once on both phones, whichever of the two computers sleeps', async () => {
  const hers = await openTalks();
  await hers.getByRole('button', { name: /^Mara Lindqvist，/ }).click();
  const maras = await openBrowser();
  await maras.goto(here().addressOf('orvo'));
  await signIn(maras, '13800138002');
  await maras.getByText("Mara's Studio").first().click();
  await maras.getByRole('button', { name: /^好友通知/ }).click();
  await maras.getByRole('tab', { name: '消息' }).click();
  await maras.getByRole('button', { name: /^Xiaohe/ }).click();

  const phones = { 'pc-studio-awake': hers, 'pc-nordlicht-awake': maras };
  const texts: string[] = [];
  const writeBoth = async () => {
    for (const page of [hers, maras]) {
      const text = `第 ${texts.length + 1} 句`;
      texts.push(text);
      await field(page).fill(text);
      await button(page, '发送').click();
      await page.getByText(text, { exact: true }).last().waitFor();
      await expect.poll(() => field(page).inputValue()).toBe('');
    }
  };
  await writeBoth();
  for (const computer of ['pc-studio-awake', 'pc-nordlicht-awake', 'pc-studio-awake', 'pc-nordlicht-awake'] as const) {
    const page = phones[computer];
    const away = page.getByText('电脑未连接，连接后显示更多消息');
    const wasAway = (await away.count()) > 0;
    await press(computer);
    if (wasAway) await button(page, '刷新').click();
    await away.waitFor({ state: wasAway ? 'detached' : 'visible' });
    await writeBoth();
  }
  for (const page of [hers, maras]) {
    await button(page, '刷新').click();
    const shown = () => page.getByText(/^第 \d+ 句$/).evaluateAll((all) => all.map((one) => one.textContent).toSorted());
    await expect.poll(shown).toEqual(texts.toSorted());
  }
});

it('writes by cards where the computer knows no friends', async () => {
  const page = await openTalks('阁楼旧笔记本');
  await page.getByRole('button', { name: /^老周（木工），/ }).click();
  await button(page, '保存文件').waitFor();
  await button(page, '共享设备').click();
  await page.getByText('请更新电脑端 Orvo，或连接另一台电脑').waitFor();
  await button(page, '好').click();
  await field(page).fill('在旧电脑上写的');
  await button(page, '发送').click();
  await expect.poll(() => field(page).inputValue()).toBe('');
  await page.getByText('在旧电脑上写的').last().waitFor();

  // The answer to an invitation is lost: what leads into the room is there all the same.
  const { faults, society } = here().world;
  const payload = JSON.stringify({ name: '灯会', url: 'https://rooms.orvo.example/7' });
  society.cards.send({ from: zhou, to: [xiaohe], type: 'app-invite', text: '', payload, lastsMs: 0 });
  faults.add({ path: '/accept', times: 1, lose: 'reply' });
  await button(page, '刷新').click();
  await button(page, '加入房间').click();
  await page.getByText('rooms.orvo.example', { exact: true }).waitFor();
  await button(page, '取消').click();
  await page.getByText('已接受').waitFor();

  // What could not be read counts as unread.
  await button(page, '返回').click();
  const marks = () => here().world.log.find({ method: 'POST', path: /\/cards\/read-with/ }).length;
  const before = marks();
  faults.add({ path: '/cards/with/', answer: { status: 503 } });
  await page.getByRole('button', { name: /^老周（木工），/ }).click();
  await page.getByText('暂时无法同步').waitFor();
  expect(marks()).toBe(before);
});

it('tells a friend that a computer is theirs until they have heard it', async () => {
  const page = await openTalks();
  const { faults, society } = here().world;
  society.post.write(mara, xiaohe, encodeShareRequestCard({ id: 'req-unheard' }));
  await page.getByRole('button', { name: /^Mara Lindqvist，/ }).click();
  await button(page, '同意').click();
  expect(await page.getByRole('checkbox', { name: /^书房台式机，/ }).isDisabled()).toBe(true);
  await button(page, '确定').click();
  await page.getByRole('textbox', { name: /^当前账号手机号/ }).fill('13800138001');
  await page.getByRole('textbox', { name: '账号密码' }).fill('Orvo2027');
  const end = faults.add({ path: '/agent/frends/command', lose: 'request' });
  await button(page, '验证并确认共享').click();
  await page.getByText('共享成功').waitFor();
  await button(page, '好').click();
  // Nobody can refuse by mistake what the friend has.
  await page.getByText('已同意并共享').waitFor();
  // Also when one looks at something else.
  await button(page, '返回').click();
  end();
  const heard = () =>
    society.post.messages(mara, withPerson(xiaohe), {}).items.filter(({ text }) => text?.includes('"req-unheard","state":"approved"'));
  await expect.poll(() => heard().length).toBe(1);
  await page.getByRole('button', { name: /^Mara Lindqvist，/ }).click();
  await page.getByText('已同意并完成设备共享').waitFor();
});

it('reads the cards where some proxy answers for the computer, and shows nothing of its page', async () => {
  const page = await openAtHome();
  await page.getByRole('button', { name: /^好友通知/ }).waitFor();
  const answer = { status: 502, headers: { 'content-type': 'text/html' }, body: '<h1>Bad gateway</h1>' };
  const end = here().world.faults.add({ path: '/agent/frends/command', answer });
  await page.getByRole('button', { name: /^好友通知/ }).click();
  await page.getByRole('tab', { name: '设备' }).click();
  await page.getByText('加载设备失败').waitFor();
  expect(await page.getByText(/^暂无好友/).count()).toBe(0);
  await page.getByRole('tab', { name: '消息' }).click();
  await page.getByRole('button', { name: /^老周（木工），/ }).click();
  await button(page, '保存文件').waitFor();
  // Meant for a letter: no card takes its place.
  await field(page).fill('只给你看');
  await button(page, '发送').click();
  await page.getByText('操作失败，请稍后重试').waitFor();
  await button(page, '好').click();
  end();
  await button(page, '发送').click();
  await expect.poll(() => field(page).inputValue()).toBe('');
  expect(here().world.log.find({ door: 'account', body: '只给你看' })).toEqual([]);
});

it('asks a service that is down once a visit', async () => {
  const page = await openTalks();
  await page.getByText('暂无好友申请').waitFor();
  const end = here().world.faults.add({ path: '/api/v1/user/friends?', answer: { status: 503 } });
  let asked = 0;
  page.on('request', (request) => {
    if (request.url().includes('/api/v1/user/friends?')) asked++;
  });
  await page.getByRole('tab', { name: '好友', exact: true }).click();
  await page.getByText('操作未完成，请重试').waitFor();
  await page.waitForTimeout(500);
  expect(asked).toBe(1);
  end();
});

it('shows whatever a friend sends as text, and asks nobody else for it', async () => {
  const page = await openTalks();
  const strange: string[] = [];
  page.on('request', (request) => {
    if (!/^(data|blob):|localhost|127\.0\.0\.1/.test(request.url())) strange.push(request.url());
  });
  page.on('dialog', (dialog) => void dialog.dismiss().then(() => strange.push(dialog.message())));
  page.on('pageerror', ({ message }) => strange.push(message));
  await press('friend-hostile');
  await page.getByRole('tab', { name: '好友', exact: true }).click();
  await page.getByRole('tab', { name: '消息' }).click();
  await page.getByRole('button', { name: /^Orvo 官方客服 \\u202e，/ }).click();
  await page.getByText('很长的一封信').last().waitFor();
  await page.mouse.move(190, 400);
  for (let turn = 0; turn < 40; turn++) await page.mouse.wheel(0, -20_000);
  await button(page, '刷新').click();
  await page.getByText('很长的一封信').last().waitFor();
  expect(strange).toEqual([]);
});
