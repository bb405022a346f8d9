import { expect, it } from 'vitest';
import { button, open, openHistory, signIn } from './app';
import { createGallery } from './gallery';

const gallery = createGallery();

it('says in one line that this build has no cloud to talk to', async () => {
  const page = await open();
  const origin = page.url();
  const seesLine = async () => {
    await page.goto(new URL('/cloud-chat', origin).href);
    await page.getByRole('heading', { name: '云聊天' }).waitFor();
    await page.getByText('请登录已开通云聊天的隔离测试账号').waitFor();
    await button(page, '返回').click();
  };
  await seesLine();
  await signIn(page, '13800138001');
  await page.getByText('晓禾的工作电脑').first().click();
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  await seesLine();
  await openHistory(page);
  expect(await page.getByText('云聊天').count()).toBe(0);
});

it('talks to a cloud: what is answered is gone from the field, what is not written to its end is there again', async () => {
  const { page } = await gallery.open('cloud-chat');
  const field = page.getByRole('textbox', { name: '输入消息' });
  await button(page, '新建云聊天').click();
  await field.fill('灯笼几时开始做');
  await button(page, '发送').click();
  await page.getByText('关于「灯笼几时开始做」').waitFor();
  await expect.poll(() => field.inputValue()).toBe('');
  await button(page, '新建云聊天').click();
  await expect.poll(() => page.getByText('关于「灯笼几时开始做」').count()).toBe(0);
  await field.fill('还没写完');
  // Away and back.
  await button(page, '返回').click();
  await button(page, '返回').click();
  await expect.poll(() => field.inputValue()).toBe('还没写完');
  await button(page, '灯笼几时开始做').click();
  await page.getByText('关于「灯笼几时开始做」').waitFor();
  expect(await field.inputValue()).toBe('');
});
