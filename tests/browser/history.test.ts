import { expect, it } from 'vitest';
import { open, signIn } from './app';

it('finds an earlier session, renames it and opens it, though the phone has kept nothing of it', async () => {
  const page = await open();
  await signIn(page, '13800138001');
  await page.getByRole('button', { name: /晓禾的工作电脑/ }).click();
  // The second tap of a double tap falls beside the drawer.
  await page.getByRole('button', { name: '打开历史会话抽屉' }).dblclick();
  await page.getByRole('textbox', { name: '搜索历史会话…' }).fill('海拔');
  await page.getByRole('tab', { name: '按工作区' }).waitFor({ state: 'detached' });
  const row = page.getByRole('button', { name: /^按海拔给茶园上色/ });
  await row.click({ delay: 600 });
  await page.getByRole('button', { name: '改名' }).click();
  await page.getByRole('textbox', { name: '会话标题' }).fill('按海拔上色');
  await page.getByRole('button', { name: '保存' }).click();
  await page.getByRole('dialog', { name: '重命名会话' }).waitFor({ state: 'detached' });

  await page.getByRole('button', { name: /^按海拔上色，/ }).click();
  await page.getByText('低的嫩绿，高的墨绿').waitFor();
  expect(page.url()).toContain('history=1');
  await page.getByRole('button', { name: '关闭抽屉' }).waitFor({ state: 'detached' });
});
