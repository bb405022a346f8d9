import { expect, it } from 'vitest';
import { askSandbox, button, here, openAtHome } from './app';

it('makes a friend of somebody who asks, under a name of one’s own, and leaves them again', async () => {
  const page = await openAtHome();
  const tab = (name: string) => page.getByRole('tab', { name, exact: true }).click();
  const jonas = page.getByRole('group', { name: /Jonas|测绘/ });
  await askSandbox('POST', 'switches/stranger-asks');

  await page.getByRole('button', { name: /^好友通知/ }).click();
  await page.getByRole('button', { name: /Jonas Feld 发来好友申请/ }).click();
  await page.getByText('详情').waitFor();
  await tab('消息');
  await button(page, '接受').click();
  await page.getByText(/^好友申请已接受/).waitFor();

  await tab('好友');
  await jonas.getByRole('button', { name: '备注' }).click();
  await page.getByRole('textbox', { name: '备注' }).fill('测绘的 Jonas');
  await button(page, '保存').click();
  await jonas.getByRole('button', { name: '发消息' }).click();
  await button(page, /^查看测绘的 Jonas的资料/).waitFor();
  // Whoever serves the app reads its addresses, and need not know what one calls a friend.
  expect(decodeURIComponent(page.url())).toMatch(/Jonas Feld(?!.*测绘)/);
  await button(page, '返回').click();
  await jonas.getByRole('button', { name: '拉黑好友' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: '拉黑好友' }).click();
  await jonas.waitFor({ state: 'detached' });

  await tab('添加好友');
  await button(page, '已拉黑的好友').click();
  await button(page, '解除拉黑').click();
  await expect.poll(() => page.getByText('暂无记录').count()).toBe(1);
});

it('asks before an invitation is claimed that some website has opened, and calls nothing failed that may have been done', async () => {
  const page = await openAtHome();
  await page.getByRole('button', { name: /^好友通知/ }).waitFor();
  const claims: string[] = [];
  page.on('request', (request) => {
    if (request.url().includes('invites/claim')) claims.push(request.method());
  });
  const link = new URL(`/invite/${'aB3-_'.repeat(8)}xyM`, page.url()).href;
  await page.goto(link);
  await button(page, '不添加').click();
  await page.getByRole('button', { name: /^好友通知/ }).waitFor();
  expect(claims).toEqual([]);

  here().world.faults.add({ path: 'invites/claim', answer: { status: 503 } });
  await page.goto(link);
  await button(page, '提交好友申请').click();
  await page.getByText(/^可能已经完成/).waitFor();
  expect(await page.getByRole('alertdialog').innerText()).not.toContain('失败');
});

it('says that somebody is blocked while the page of their conversation goes, and still knows who it was', async () => {
  const page = await openAtHome();
  await page.getByRole('button', { name: /^好友通知/ }).click();
  await page.getByRole('tab', { name: '消息' }).click();
  await page.getByRole('button', { name: /^Mara Lindqvist，/ }).click();
  await button(page, '更多操作').click();
  await page.getByRole('menuitem', { name: '拉黑' }).click();
  await button(page, '拉黑').click();
  await page.getByText('已拉黑').waitFor();
  await button(page, '更多操作').waitFor({ state: 'detached' });
  expect(await page.getByRole('alertdialog').innerText()).toContain('已拉黑');
  await button(page, '好').click();
  // What was written stays, under a name.
  await page.getByRole('button', { name: /^Mara Lindqvist，/ }).waitFor();
  expect(await page.getByRole('button', { name: /^\d+，/ }).count()).toBe(0);
});
