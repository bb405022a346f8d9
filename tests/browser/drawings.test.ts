// An answer with formulas and diagrams, as it arrives; and the pages in which the phone draws them.
import { readFileSync } from 'node:fs';
import { expect, it } from 'vitest';
import { drawingPage } from '../../src/platform/drawings/page';
import { button, here, open, openHistory, placeOf, signIn } from './app';

it('draws them without a word to anybody, and moves nobody who reads further up', async () => {
  const page = await open();
  const foreign: string[] = [];
  page.on('request', (request) => {
    if (request.url().includes('example')) foreign.push(request.url());
  });
  await signIn(page, '13800138001');
  await page.getByText('晓禾的工作电脑').first().click();
  await openHistory(page);
  await page.getByText('结账按钮被键盘挡住').first().click();
  await page.getByRole('textbox', { name: '消息输入框' }).fill('讲讲公式和流程图');
  const { pace } = here().world;
  pace.speed = 0.2;
  await button(page, '发送').click();
  await page.getByText('排队的人数').waitFor();
  pace.speed = 0;
  await page.mouse.move(195, 400);
  const read = page.getByText('核心改动只有几行');
  for (let place = 0; place < 200; place = await placeOf(read)) await page.mouse.wheel(0, -150);
  const place = (await read.boundingBox())?.y;
  pace.speed = 1;
  const places = new Set<number | undefined>();
  while (await button(page, '停止生成').isVisible()) places.add((await read.boundingBox())?.y);
  expect([...places]).toEqual([place]);

  await button(page, '回到底部').click();
  await expect.poll(() => page.locator('.katex-html').count()).toBeGreaterThan(3);
  // The third has no meaning, and takes no room.
  await expect.poll(() => page.locator('img[alt^=flowchart]').count()).toBe(2);
  // Short ones stand among their words.
  expect(await page.getByText('是每秒的订单').locator('.katex').count()).toBe(2);
  expect(await page.getByRole('cell').locator('.katex').count()).toBe(2);
  await page.getByText('echo $HOME/$USER').waitFor();
  await page.getByText('从$5到$10一个月').waitFor();
  expect(foreign).toEqual([]);
});

it('draws on the phone without loading anything, and a diagram without a meaning takes no room', async () => {
  const page = await open();
  const engine = readFileSync('assets/rich-render/mermaid-engine.txt', 'utf8');
  const look = { color: '#000', size: 15, padding: '8px', margin: '0 auto', ground: '#000' } as const;
  const errors: string[] = [];
  page.on('pageerror', ({ message }) => errors.push(message));
  const draw = async (source: string) => {
    // The app's own policy would refuse what a text without an address may do.
    await page.goto('about:blank');
    await page.evaluate('ReactNativeWebView = { said: [], postMessage(text) { this.said.push(text) } }');
    await page.setContent(drawingPage({ engine, source }, look));
    const said = () => page.evaluate<readonly string[]>('ReactNativeWebView.said');
    await expect.poll(async () => (await said()).length).toBeGreaterThan(2);
    return said();
  };
  const [picture, height] = await draw('flowchart TD\n A["</script><script>throw 1</script>"] --> B');
  expect(picture).toMatch(/^<svg /);
  expect(Number(height)).toBeGreaterThan(100);
  const [calm] = await draw('flowchart TD\n A --> B\n linkStyle 0 stroke-dasharray:0.001,stroke-linecap:round');
  expect(calm).not.toMatch(/0\.001|stroke-linecap/);
  expect(new Set(await draw('flowchart --> ['))).toEqual(new Set(['1']));
  expect(errors).toEqual([]);
});
