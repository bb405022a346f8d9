import { expect, it } from 'vitest';
import { askSandbox, button, here, open, signIn } from './app';

it('uploads a document that was agreed to, also when the page is loaded anew meanwhile', async () => {
  const page = await open();
  // The phone finds no other way than through the cloud.
  for (const id of ['pc-studio-lan', 'pc-studio-no-direct']) await askSandbox('POST', `switches/${id}`);
  await signIn(page, '13800138001');
  await button(page, /晓禾的工作电脑/).click();
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  await button(page, '添加附件').click();
  const chooser = page.waitForEvent('filechooser');
  await button(page, '文件').click();
  await (await chooser).setFiles({ name: '图纸.zip', mimeType: 'application/zip', buffer: Buffer.alloc(2_500_000, 7) });
  const goOn = here().world.faults.add({ path: '/parts/1', method: 'PUT', held: true });
  await button(page, '同意并上传').click();
  await page.getByText(/^上传中 · 2\.0 MiB/).waitFor();
  await page.reload();
  goOn();
  await page.getByText('已存入 · 2.4 MiB / 2.4 MiB').waitFor();
  expect(await button(page, /^删除暂存/).count()).toBe(1);
});
