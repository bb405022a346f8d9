import type { Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { routes } from '../../src/components/shell/routes';
import { button, here, inFocus, open, openAtHome, openHistory, signIn, tabTo, untilNextTap } from './app';

/** What a screen reader can only call by its kind. */
const nameless = async (page: Page) =>
  (await page.locator('body').ariaSnapshot()).match(/^ *- (button|link|checkbox|radio|switch|tab|menuitem|slider|textbox)\b(?! ").*$/gm) ??
  [];

/** What can be pressed, but not read to its end, or lies beside the window. */
const outOfSight = (page: Page) =>
  page.evaluate(() => {
    const isCut = ({ scrollWidth, clientWidth, scrollHeight, clientHeight }: Element) =>
      scrollWidth > clientWidth + 1 || scrollHeight > clientHeight + 3;
    const scrolls = (element: Element | null): boolean =>
      element !== null && ((isCut(element) && /auto|scroll/.test(getComputedStyle(element).overflowX)) || scrolls(element.parentElement));
    return [...document.querySelectorAll('button, [role=tab], [role=radio], [role=checkbox], [role=link]')].flatMap((control) => {
      const { left, right, width } = control.getBoundingClientRect();
      if (width === 0 || control.closest('[inert], [aria-hidden=true]') !== null) return [];
      const isBeside = (left < -1 || right > innerWidth + 1) && !scrolls(control.parentElement);
      // Of several texts one may be no more than a look at what it leads to. A path is read from its end.
      const [label, ...more] = [...control.querySelectorAll('[dir]')];
      const isUnreadable = label !== undefined && more.length === 0 && getComputedStyle(label).direction === 'ltr' && isCut(label);
      return isBeside || isUnreadable ? [control.getAttribute('aria-label') ?? control.textContent] : [];
    });
  });

/** What can be pressed, but is smaller than a thumb needs. Links within a text are as high as its lines. */
const tooSmall = (page: Page) =>
  page.evaluate(() =>
    [...document.querySelectorAll('button, [role=button], [role=tab], [role=radio], [role=checkbox], [role=switch]')].flatMap((control) => {
      const { width, height } = control.getBoundingClientRect();
      // What only a screen reader finds has no size.
      if (width <= 1 || control.closest('[inert], [aria-hidden=true]') !== null) return [];
      return Math.min(width, height) < 43.5
        ? [`${control.getAttribute('aria-label') ?? control.textContent}: ${Math.round(width)} × ${Math.round(height)}`]
        : [];
    }),
  );

/** Less than a line of a list that moves by its height. */
const LEAST_JUMP = 0.003;

/** What has moved without a touch since the page was loaded, where it stood, and where it went. */
const jumps = (page: Page) =>
  page.evaluate(
    (least) =>
      new Promise<readonly string[]>((resolve) => {
        interface Shift extends PerformanceEntry {
          readonly value: number;
          readonly hadRecentInput: boolean;
          readonly sources: readonly { readonly node: Node | null; readonly previousRect: DOMRect; readonly currentRect: DOMRect }[];
        }
        const found: string[] = [];
        const observer = new PerformanceObserver((list) => {
          for (const { value, hadRecentInput, sources } of list.getEntries() as Shift[])
            if (!hadRecentInput && value > least)
              for (const { node, previousRect: from, currentRect: to } of sources) {
                const element = node instanceof Element ? node : node?.parentElement;
                // A sheet grows upward with what it holds, and what was left is gone.
                if (element && element.closest('[aria-modal]') === null)
                  found.push(`${element.textContent.slice(0, 40)}: ${from.x},${from.y} → ${to.x},${to.y}`);
              }
        });
        observer.observe({ type: 'layout-shift', buffered: true });
        setTimeout(() => {
          observer.disconnect();
          resolve(found);
        }, 100);
      }),
    LEAST_JUMP,
  );

/** Notes whatever the page says is not there, as far as it is in sight. */
const noteDenials = (page: Page) =>
  page.addInitScript(() => {
    const denials = new Set<string>();
    Object.assign(globalThis, { denials });
    const look = () => {
      for (const words of document.querySelectorAll('[dir]'))
        if (words.textContent.startsWith('暂无') && words.getBoundingClientRect().top < innerHeight) denials.add(words.textContent);
      requestAnimationFrame(look);
    };
    look();
  });

/** What was said to be missing until it had been read. */
const takenBack = (page: Page) =>
  page.evaluate(() =>
    [...(globalThis as unknown as { readonly denials: ReadonlySet<string> }).denials].filter(
      (text) => !document.body.textContent.includes(text),
    ),
  );

/** Everything that can be pressed has a name and room for a thumb, nothing moves by itself, and nothing is denied before it is known. */
async function expectCalm(page: Page, place: string) {
  const found = {
    nameless: await nameless(page),
    tooSmall: await tooSmall(page),
    jumps: await jumps(page),
    takenBack: await takenBack(page),
  };
  expect({ place, ...found }).toEqual({ place, nameless: [], tooSmall: [], jumps: [], takenBack: [] });
}

it('names all that can be pressed, leaves it where it stands, and lets nobody behind what lies in front', async () => {
  const page = await open();
  await page.emulateMedia({ reducedMotion: 'no-preference' });
  await noteDenials(page);
  await page.reload();
  await button(page, '登录').waitFor();
  await expectCalm(page, 'the sign-in');
  await signIn(page, '13800138001');
  await button(page, /晓禾的工作电脑/).click();
  await button(page, /^定时任务/).waitFor();
  await expectCalm(page, 'home');

  await openHistory(page);
  await button(page, '关闭抽屉').press('Shift+Tab');
  await page.keyboard.press('Shift+Tab');
  expect(await page.evaluate(() => document.activeElement?.closest('[aria-modal]') !== null)).toBe(true);
  await button(page, '打开历史会话抽屉').focus();
  expect(await inFocus(page)).not.toBe('打开历史会话抽屉');
  await button(page, /^结账按钮被键盘挡住/).press('Shift+F10');
  await button(page, '改名').waitFor();
  await expectCalm(page, "a session's menu");
  await button(page, '取消').click();

  await button(page, '打开我的页面').click();
  await button(page, '返回会话首页').waitFor();
  await button(page, '关闭抽屉').waitFor({ state: 'detached' });
  await page.keyboard.press('Tab');
  expect(await inFocus(page)).toBe('返回会话首页');
  await expectCalm(page, 'the profile');

  const { account, computer } = here().world;
  const session = computer('pc-studio')
    .engine.sessions.all()
    .find(({ title }) => title === '结账按钮被键盘挡住');
  const talks = [`/conversation/${session?.id}`, `/messages/${account.people[1]?.id}`];
  for (const path of [...Object.keys(routes).filter((name) => !name.includes('[')), ...talks]) {
    await page.goto(new URL(path.replace(/^\(tabs\)\/(index)?/, '/'), page.url()).href);
    await page.getByRole('heading').first().waitFor();
    await expect.poll(() => page.title(), { message: `${path} says its name` }).toMatch(/ · Orvo/);
    // What is read late moves things, if anything does.
    await page.waitForTimeout(500);
    await expectCalm(page, path);
    // Whoever has everything twice as large has a window half as wide.
    await page.setViewportSize({ width: 195, height: 422 });
    for (const tab of [null, ...(await page.getByRole('tab').all())]) {
      await tab?.press('Enter');
      await expect.poll(() => outOfSight(page), { message: `${path} ${await tab?.textContent()}` }).toEqual([]);
    }
    await page.setViewportSize({ width: 390, height: 844 });
  }
});

it('sends at the first press of a screen reader, which gives a button the focus before it clicks it', async () => {
  const page = await openAtHome();
  const input = page.getByLabel('消息输入框').last();
  const send = async (text: string, name: string) => {
    await input.click();
    await page.keyboard.type(text);
    await button(page, name).evaluate(async (pressed: HTMLElement) => {
      pressed.focus();
      await new Promise((resolve) => setTimeout(resolve, 100));
      pressed.click();
    });
    await page.getByText(text, { exact: true }).first().waitFor();
    await expect.poll(() => input.inputValue()).toBe('');
  };
  await page.getByLabel(/^当前模型 tidewater-3/).waitFor();
  here().world.pace.speed = 0.1;
  await send('整理下载', '发送');
  await button(page, '停止生成').waitFor();
  await send('图片也要', '发送（排队）');
});

it('is used from the sign-in to a mini app by keyboard alone, also while Orvo works', async () => {
  const page = await open();
  const { keyboard } = page;
  /** Whoever does not see the page knows from this where they are. */
  const isAt = (name: string) => expect.poll(() => inFocus(page)).toMatch(new RegExp(`^${name}`));
  const press = async (name: string) => {
    await page.getByRole('button', { name, disabled: false }).first().waitFor();
    await tabTo(page, name);
    await keyboard.press('Enter');
  };
  const write = async (text: string) => {
    await tabTo(page, '消息输入框');
    await keyboard.type(text);
  };

  await tabTo(page, '手机号');
  await keyboard.type('13800138001');
  await tabTo(page, '密码');
  await keyboard.type('Orvo2027');
  await tabTo(page, '我已阅读');
  await keyboard.press('Space');
  await press('登录');
  await isAt('选择要连接的电脑');
  await press('晓禾的工作电脑');
  await isAt('新会话');

  await write('问我');
  await press('发送');
  await isAt('Orvo 需要你的回答');
  await tabTo(page, '下周一');
  await keyboard.press('Space');
  await tabTo(page, '仓库');
  await keyboard.press('Space');
  await press('提交答案');
  await isAt('新会话|问我');

  // What is written while Orvo works goes out, too, and the cursor stays for the next words.
  const rests = async () => {
    await page.getByRole('status', { name: /^生成中/ }).waitFor({ state: 'detached' });
    await button(page, '停止生成').waitFor({ state: 'detached' });
  };
  await rests();
  const { pace } = here().world;
  pace.speed = 0.1;
  await write('整理下载');
  await press('发送');
  await page.getByRole('status', { name: /^生成中/ }).waitFor();
  // What is on its way stays in the box until it has arrived.
  await expect.poll(() => page.getByRole('textbox', { name: '消息输入框' }).inputValue()).toBe('');
  await isAt('消息输入框');
  await keyboard.type('图片也要');
  await press('发送（排队）');
  await page.getByText('图片也要', { exact: true }).first().waitFor();
  await isAt('消息输入框');
  pace.speed = 10;
  await rests();
  await keyboard.type('删除旧的文件');
  await press('发送');
  await isAt('删除 tmp/ 里的 2,310 个文件');
  await press('本次允许');
  await isAt('消息输入框');

  // Each page says which one it is; whoever comes back is where they were.
  const goTo = async (name: string, place: string) => {
    await press(name);
    await isAt(place);
    await expect.poll(() => page.title()).toContain(place);
  };
  const goBackTo = async (control: string) => {
    await untilNextTap(page);
    await press('返回');
    await isAt(control);
  };
  await press('打开历史会话抽屉');
  await isAt('历史会话');
  await goTo('按海拔给茶园上色', '按海拔给茶园上色');
  await goBackTo('打开历史会话抽屉');
  await goBackTo('消息输入框');
  await goTo('好友通知', 'AI 好友');
  await tabTo(page, '消息');
  await keyboard.press('Enter');
  await goTo('Mara Lindqvist，', 'Mara Lindqvist');
  await tabTo(page, '发送消息');
  await keyboard.type('晚上见');
  await press('发送');
  await page.getByText('晚上见', { exact: true }).first().waitFor();
  await goBackTo('Mara Lindqvist，');
  // Also after a dialog whose field has taken the focus at once, and after a control that gives way to another.
  await tabTo(page, '好友');
  await keyboard.press('Enter');
  await press('备注');
  await page.locator('input:focus').waitFor();
  await keyboard.press('Escape');
  await page.locator('button:focus').and(button(page, '备注')).waitFor();
  await goBackTo('好友通知');
  await goTo('打开应用 泡茶计时', '泡茶计时');
  await goBackTo('打开应用 泡茶计时');
  await press('切换语音输入');
  await isAt('按住说话');
});
