import type { Frame, Page } from 'playwright-core';
import { expect, it } from 'vitest';
import { askSandbox, button, here, open, openAtHome, openHistory, openProfile, signIn, untilKept, untilNextTap } from './app';

const press = (name: string) => askSandbox('POST', `switches/${name}`);
const isPage = (frame: Frame) => /^http:..[^/]+\/index\.html/.test(frame.url());

/** The app's page that was opened last. */
async function pageOf(page: Page): Promise<Frame> {
  await expect.poll(() => page.frames().some(isPage)).toBe(true);
  const frame = page.frames().findLast(isPage);
  if (frame === undefined) throw new Error('There is no page.');
  return frame;
}

it('keeps a mini app where it was left, hands it what came meanwhile, and lets it reach nothing else', async () => {
  const page = await openAtHome();
  await page.getByText('lantern-shop').first().waitFor();
  const back = page.getByRole('button', { name: '返回', exact: true }).last();
  const enter = async () => {
    await openHistory(page);
    await button(page, '打开应用桌面').click();
    await button(page, /^打开应用 回声/).click();
  };
  /** Out of the app, and of the list of apps. */
  const leave = async () => {
    await back.click();
    await page.getByRole('heading', { name: '回声' }).waitFor({ state: 'hidden' });
    await untilNextTap(page);
    await back.click();
  };

  await enter();
  const echo = await pageOf(page);
  await echo.getByRole('button', { name: '便签' }).click();
  await echo.locator('#note').fill('买宣纸');
  // What lies on the web opens beside the app, which stays as it is.
  const [web] = await Promise.all([
    page.context().waitForEvent('page'),
    echo.evaluate((href) => {
      const link = document.body.appendChild(document.createElement('a'));
      link.href = href;
      link.click();
    }, page.url()),
  ]);
  expect(web.url()).toBe(page.url());
  await web.close();
  await echo.getByRole('button', { name: '打开详情' }).click();
  await back.click();
  await echo.locator('#note').waitFor();
  await leave();
  const reached = new Set<string | undefined>();
  for (let steps = 0; steps < 10; steps++) {
    await page.keyboard.press('Shift+Tab');
    reached.add(await page.evaluate(() => document.activeElement?.tagName));
  }
  expect(reached).not.toContain('IFRAME');
  await enter();
  expect([await echo.locator('#note').inputValue(), Number(await echo.locator('#seconds').textContent())]).toEqual([
    '买宣纸',
    expect.any(Number),
  ]);

  // A page of its own has no way to the microphone, to other files, or to the app itself.
  const tried = await echo.evaluate(async () => {
    const settled = (work: Promise<unknown>) =>
      work.then(
        () => 'allowed',
        () => 'refused',
      );
    top?.postMessage({ site: 'page', text: '{"__orvoMobile":true,"method":"openURL"}' }, '*');
    return [
      await settled(navigator.mediaDevices.getUserMedia({ audio: true })),
      (await fetch('/%2e%2e/%252e%252e/pkg-meta.json')).status,
      (await fetch('/pkg-meta.json')).status,
      await settled(Promise.resolve().then(() => top?.document.title)),
    ];
  });
  expect(tried).toEqual(['refused', 404, 404, 'refused']);
  await echo.evaluate(() => {
    location.href = 'https://example.com/';
  });
  await expect.poll(async () => (await pageOf(page)).locator('#note').inputValue()).toBe('买宣纸');

  const ground = async () => (await pageOf(page)).evaluate(() => getComputedStyle(document.body).backgroundColor);
  await expect.poll(ground).toBe('rgb(5, 5, 8)');

  // What came while the app was left waits for the page of the new version.
  await leave();
  await openProfile(page);
  await page.getByRole('radio', { name: '浅色' }).click();
  await untilKept(page, '"appearance":"light"');
  await page.goBack();
  // The first app after a start has the right colours, too.
  await page.reload();
  await page.getByText('lantern-shop').first().waitFor();
  await press('app-publish');
  await press('app-intent');
  await enter();
  const fresh = async () => (await pageOf(page)).locator('body').textContent();
  await expect.poll(fresh).toMatch(/版本 1\.2\.1[^]*greeting/);
  await expect.poll(ground).toBe('rgb(246, 246, 249)');

  // A worker that has rested forgets whom to ask; the app goes on all the same.
  const devtools = await page.context().newCDPSession(page);
  await devtools.send('ServiceWorker.enable');
  await devtools.send('ServiceWorker.stopAllWorkers');
  expect(await (await pageOf(page)).evaluate(() => fetch('/index.html').then(({ status }) => status))).toBe(200);

  // So long after a tap the browser lets nobody choose a file, and the page does not wait for it.
  const late = (await pageOf(page)).evaluate(`(async () => {
    while (navigator.userActivation.isActive) await new Promise((resolve) => setTimeout(resolve, 100));
    return OrvoMobile.pickFile();
  })()`);
  expect(await late).toEqual({ ok: false, code: 'picker_canceled' });

  await press('app-remove');
  await page.getByText('当前电脑未安装此应用').waitFor();
});

it('finds a mini app as it was left, however far its page has gone by itself, and the way back of the browser free of it', async () => {
  const page = await openAtHome();
  await page.getByText('lantern-shop').first().waitFor();
  const enter = async () => {
    await openHistory(page);
    await button(page, '打开应用桌面').click();
    await button(page, /^打开应用 灯笼库存/).click();
    return pageOf(page);
  };
  const lanterns = await enter();
  await lanterns.locator('h1').waitFor();
  // Until then its address is not there.
  await page.waitForURL(/app-view/);
  await lanterns.evaluate(() => {
    document.body.append(document.createElement('input'));
    for (const step of [1, 2, 3]) history.pushState(null, '', `#/step/${step}`);
  });
  await lanterns.locator('input').fill('写了很久');
  await page.getByRole('button', { name: '返回', exact: true }).last().click();
  await page.waitForURL(/apps$/);
  await page.goBack();
  await page.waitForURL(({ pathname }) => pathname === '/');
  await page.getByText('lantern-shop').first().waitFor();
  await enter();
  expect([await lanterns.locator('input').inputValue(), new URL(lanterns.url()).hash]).toEqual(['写了很久', '#/step/3']);
});

it('keeps the app itself, its address and what is typed in it from the page of a mini app', async () => {
  const page = await openAtHome();
  await page.getByText('lantern-shop').first().waitFor();
  await openHistory(page);
  await button(page, '打开应用桌面').click();
  await button(page, /^打开应用 回声/).click();
  await (await pageOf(page)).locator('h1').waitFor();
  const address = page.url();

  const echo = await pageOf(page);

  // What every site has besides its page lies at the app's own name, too. Shown from there it would act in the app's name.
  const heard = await echo.evaluate(async (app) => {
    const said: unknown[] = [];
    addEventListener('message', ({ data }) => said.push(data));
    const script = 'parent.parent.postMessage(origin,"*")';
    for (const path of [`~site/index.html#javascript:${script}`, '~site/', '~site/index.html?wait']) {
      const frame = document.createElement('iframe');
      const loaded = new Promise((resolve) => (frame.onload = resolve));
      frame.src = `${app}/${path}`;
      document.body.append(frame);
      await loaded;
      frame.contentWindow?.postMessage({ run: script }, '*');
    }
    await new Promise((resolve) => setTimeout(resolve, 500));
    return said;
  }, new URL(address).origin);
  expect(heard).toEqual([]);
  expect(await page.evaluate(async () => (await navigator.serviceWorker.getRegistrations()).length)).toBe(0);
  expect(page.frames().filter((frame) => frame.url().endsWith('/~site/'))).toEqual([]);

  await echo.evaluate((domain) => {
    document.cookie = `much=${'x'.repeat(3000)}; domain=${domain}; path=/`;
    document.body.onclick = () => top?.location.replace('about:blank');
  }, new URL(address).hostname);
  await echo.locator('h1').click();
  expect(await page.evaluate(() => document.cookie)).toBe('');

  await echo.evaluate(() => {
    const field = document.body.appendChild(document.createElement('input'));
    setInterval(() => {
      field.focus();
    }, 10);
  });
  const back = page.getByRole('button', { name: '返回', exact: true }).last();
  await back.click();
  await untilNextTap(page);
  expect(page.url()).not.toBe('about:blank');
  await back.click();
  const input = page.getByRole('textbox', { name: '消息输入框' });
  await input.click();
  await page.waitForTimeout(100);
  await page.keyboard.type('geheim', { delay: 20 });
  expect(await input.inputValue()).toBe('geheim');
});

it('lets its user out whatever the page of a mini app does', async () => {
  const page = await openAtHome();
  await page.getByText('lantern-shop').first().waitFor();
  await openHistory(page);
  await button(page, '打开应用桌面').click();
  const name = page.getByRole('heading', { name: '回声' });
  const back = page.getByRole('button', { name: '返回', exact: true }).last();
  /** Four in a row, however busy the machine is. */
  const pressOnAndOn = (it: HTMLElement | SVGElement) => {
    for (let press = 0; press < 4; press++) it.dispatchEvent(new MouseEvent('click', { bubbles: true }));
  };
  const flood = 'setInterval(() => { for (let i = 0; i < 200; i++) parent.postMessage("x".repeat(100000), "*") })';
  for (const [script, insists] of [
    [flood, false],
    [flood.replace('parent', 'top'), false],
    // The frame around it passes on what it says, and takes orders from it.
    [`parent.eval(${JSON.stringify(flood.replace('"x".repeat(100000)', '{ site: "page", text: "x".repeat(100000) }'))})`, false],
    ['setTimeout(() => { for (;;); })', false],
    // It says each time that it has gone back.
    ['__ORVO_HANDLE_BACK__ = () => true', true],
  ] as const) {
    await button(page, /^打开应用 回声/).click();
    // Also after it has hung or was ended it begins anew.
    await expect.poll(async () => (await pageOf(page)).locator('h1').textContent({ timeout: 500 })).toBe('回声');
    await (await pageOf(page)).evaluate(`void (${script})`);
    await page.waitForTimeout(300);
    await (insists ? back.evaluate(pressOnAndOn) : back.click());
    await name.waitFor({ state: 'hidden' });
    await untilNextTap(page);
  }

  // The way that its user came outlasts a reload.
  const path = () => new URL(page.url()).pathname;
  await button(page, /^打开应用 泡茶计时/).click();
  await expect.poll(path).toBe('/app-view/tea-timer');
  await page.reload();
  await page.getByRole('heading', { name: '泡茶计时' }).waitFor();
  await page.goBack();
  await page.getByRole('heading', { name: '应用', exact: true }).waitFor();
  expect(path()).toBe('/apps');
  await page.goBack();
  await expect.poll(path).toBe('/');
});

it('opens what the name of an app leads to, in an answer and while one is writing', async () => {
  const page = await openAtHome();
  const input = page.getByRole('textbox', { name: '消息输入框' });
  await page.getByText('lantern-shop').first().waitFor();
  await input.fill('给我几个链接');
  await page.getByRole('button', { name: '发送', exact: true }).click();
  const answer = here().world.faults.add({ path: '/api/apps/links/access', times: 1, held: true });
  await page.getByRole('link', { name: '第二张表的第三行' }).click();
  await page.getByText('正在确认应用权限…').waitFor();
  // Until the market has said who may open the app, its page is covered: nobody would see what is marked there.
  const followed = async () => (await pageOf(page)).evaluate('__ORVO_APP_LINK_RUNTIME__.results().map(({ status }) => status)');
  await expect.poll(followed).toEqual([]);
  await page.waitForTimeout(500);
  expect(await followed()).toEqual([]);
  answer();
  await page.getByText('正在确认应用权限…').waitFor({ state: 'hidden' });
  await expect.poll(followed).toEqual(['highlighted']);
  await (await pageOf(page)).getByText('b 3').waitFor();
  await page.getByRole('button', { name: '返回', exact: true }).first().click();

  await page.getByRole('link', { name: '影片柜' }).click();
  const install = page.getByRole('button', { name: '安装应用' });
  await install.waitFor();
  await page.getByRole('button', { name: '关闭应用菜单' }).click();
  await install.waitFor({ state: 'hidden' });
  await input.last().pressSequentially('#泡');
  await page.getByText('泡茶计时').last().waitFor();
  await page.keyboard.press('Enter');
  await page.getByText('泡茶计时', { exact: true }).last().click();
  await expect.poll(async () => (await pageOf(page)).locator('h1').textContent()).toBe('泡茶计时');
});

it('says that an app did not open when the host of its frame is out of reach, and opens it the next time', async () => {
  const page = await open();
  await page.evaluate(() => {
    const create = document.createElement.bind(document);
    document.createElement = (name: string) => {
      const made = create(name);
      // Nobody listens there.
      if (name === 'iframe')
        Object.defineProperty(made, 'src', {
          set: (address: string) => {
            made.setAttribute('src', address.replace(/:\d+/, ':9'));
          },
        });
      return made;
    };
  });
  await signIn(page, '13800138001');
  await page.getByRole('button', { name: /晓禾的工作电脑/ }).click();
  await page.getByText('lantern-shop').first().waitFor();
  await openHistory(page);
  await button(page, '打开应用桌面').click();
  await button(page, /^打开应用 泡茶计时/).click();
  await page.getByText('网络不太稳定').waitFor();
  await page.evaluate(() => Reflect.deleteProperty(document, 'createElement'));
  await button(page, '返回').last().click();
  await button(page, /^打开应用 泡茶计时/).click();
  await expect.poll(async () => (await pageOf(page)).locator('h1').textContent()).toBe('泡茶计时');
});
