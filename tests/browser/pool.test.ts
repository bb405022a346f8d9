import { expect, it } from 'vitest';
import { askSandbox, button, openAtHome } from './app';

it('uploads a document that was agreed to, also when the page is loaded anew meanwhile', async () => {
  const page = await openAtHome();
  await button(page, '添加附件').waitFor();
  for (const id of ['pc-studio-lan', 'pc-studio-no-direct', 'slow-pool', 'break']) await askSandbox('POST', `switches/${id}`);
  const agree = button(page, '同意并上传');
  // The phone needs a moment to find the way that is left.
  await expect
    .poll(
      async () => {
        await button(page, '添加附件').click();
        const chooser = page.waitForEvent('filechooser');
        await button(page, '文件').click();
        await (await chooser).setFiles({ name: '图纸.zip', mimeType: 'application/zip', buffer: Buffer.alloc(2_500_000, 7) });
        await agree.waitFor({ timeout: 3000 }).catch(() => undefined);
        return agree.count();
      },
      { timeout: 20_000 },
    )
    .toBe(1);
  await agree.click();
  await page.getByText(/^上传中 · 1\.0 MiB/).waitFor();
  await page.reload();
  await page.getByText('已存入 · 2.4 MiB / 2.4 MiB').waitFor({ timeout: 25_000 });
  expect(await button(page, /^删除暂存/).count()).toBe(1);
});
