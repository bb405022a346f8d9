// What the pages of mini apps can do, pressed as a user would.
import { deepEqual, equal, match, ok } from 'node:assert/strict';
import { setTimeout } from 'node:timers/promises';
import { parseJson } from '../../../lib/json';
import type { ManualClock } from '../../../lib/manual-clock';
import type { OpenApp } from '../../../src/features/mini-apps/open/open-app';
import { loadPage } from '../../page-without-browser';
import { connectedPhone, startPhone, type WholePhone } from '../../whole-phone';

/** What every page runs first is read from the disk, and that takes a moment past the phone's clock. */
export async function untilShown({ facts: { getState } }: OpenApp, clock: ManualClock) {
  for (let waited = 0; getState().origin === null && getState().failure === null && waited < 9000; waited += 100) {
    await setTimeout(5);
    await clock.advance(100);
  }
}

export async function showApp(phone: WholePhone, clock: ManualClock, id: string) {
  phone.deps.appViews.getState().open(id);
  const app = phone.state().openAppOf(id);
  if (app === undefined) throw new Error(`${id} does not run.`);
  await untilShown(app, clock);
  const page = await loadPage({
    address: `${app.facts.getState().origin ?? ''}/index.html`,
    fetch: phone.sites.fetch,
    post: app.hear,
    clock,
  });
  app.attach({ run: (script) => void page.run(script) });
  page.finish();
  await clock.advance(1000);
  const press = (button: string) =>
    page.run(
      `Array.from(document.querySelectorAll('button')).find(({ textContent }) => textContent === ${JSON.stringify(button)}).click()`,
    );
  return { run: page.run, press, app };
}

/** What the buttons of "echo" show. */
const answers: readonly (readonly [button: string, answer: RegExp])[] = [
  ['命令', /"hello": "世界"/],
  ['慢的命令', /一切正常/],
  ['太大的回答', /单次回包超 2MB/],
  ['改数据', /一切正常/],
  ['数据版本', /"version": 2/],
  ['当前会话', /"session"/],
  ['请助手做事', /"clientRequestId": "cr_app_/],
  ['选图片', /"name": "photo.jpg",\s*"mime": "image\/jpeg",\s*"dataBase64"/],
  ['拍照', /"dataBase64"/],
  ['选文件', /"stagingRef"/],
  ['开始录音', /"ok": true/],
  ['停止录音', /"mime": "audio\/mp4".*"stagingRef"/s],
  ['放文件', /"assetId": "2cf24dba/],
  ['有没有', /"cached": true/],
  ['文件地址', /\/~file\//],
  ['分享文件', /"ok": true/],
  ['保存并分享', /"ok": true/],
  ['存', /"ok": true/],
  ['取', /2027-01/],
  ['有哪些', /"when"/],
  ['删', /"ok": true/],
  ['等着的事', /\[\]/],
  ['网页', /"ok": true/],
  ['复制', /"ok": true/],
  ['邀请', /"need_picker": true/],
  ['别人的应用', /rpc_bad_params/],
  ['麦克风直接用', /error/],
  ['打开另一个应用', /app_not_installed/],
];

export async function playPages(say: (line: string) => void): Promise<void> {
  const { phone, clock, kept, world } = await connectedPhone();
  const echo = await showApp(phone, clock, 'echo');
  const reply = () => String(echo.run('document.getElementById("reply").textContent'));
  for (const [button, answer] of answers) {
    echo.run('document.getElementById("reply").textContent = ""');
    phone.hands.taken.splice(0, 1, [{ bytes: new Uint8Array(100).fill(7) }]);
    echo.press(button);
    for (let waited = 0; reply() === '' && waited < 12_000; waited += 100) await clock.advance(100);
    match(reply(), answer, button);
  }
  echo.press('文件地址');
  await clock.advance(100);
  equal(await phone.sites.fetch(String(parseJson(reply()))), 'hello');
  echo.run('OrvoMobile.fileOpen(asset).then((uri) => OrvoMobile.filePut({ uri, size: 5, name: "hello.txt" })).then(show)');
  await clock.advance(1000);
  match(reply(), /"assetId": "2cf24dba/);
  const size = 5_000_000;
  const { largeFiles } = phone.deps.platform;
  const uri = `${largeFiles.directory}film.mp4`;
  for (let at = 0; at < size; at += 1_000_000) await largeFiles.write(uri, at, new Uint8Array(1_000_000).fill(65));
  const film = await largeFiles.hashFile(uri);
  await phone.finish(phone.services().assets.uploadPicked({ uri, name: 'film.mp4', mime: 'video/mp4', size, sha256: film }));
  world.log.clear();
  echo.run(`OrvoMobile.assetUrl("${film}").then(show)`);
  await clock.advance(1000);
  const seen = phone.finish(phone.sites.fetch(String(parseJson(reply()))));
  equal(((await seen) as PromiseFulfilledResult<string>).value.length, size);
  equal(await phone.deps.shelf.probe(film), null);
  const asked = world.log.find({ path: film }).map(({ path }) => path.includes('readerApp=echo'));
  ok(asked.length > 0 && asked.every(Boolean), 'each piece is asked for in the name of the app');
  deepEqual([phone.hands.opened, phone.hands.copied], [['https://example.com/'], ['来自回声']]);
  equal(phone.hands.shared.length, 2);
  say(`${answers.length} calls of a page, each answered as it is promised`);

  const { close, open } = phone.deps.appViews.getState();
  const inFront = () => phone.deps.appViews.getState().activeId;
  for (const isLeft of [true, false]) {
    open('echo');
    // Until it is known that its user may open it the page is covered.
    await clock.advance(500);
    echo.press('打开文件');
    if (isLeft) close();
    await clock.advance(1000);
    equal(inFront(), isLeft ? null : 'lantern-stock');
  }
  open('echo');
  say('an app has the computer open a file with another one, but what it asked for just before it was left brings nothing back');

  echo.run('addEventListener("visibilitychange", () => OrvoMobile.storageSet("seen", document.visibilityState))');
  const seenNow = async () => {
    await clock.advance(100);
    return echo.run('OrvoMobile.storageGet("seen").then((kept) => (window.kept = kept)), window.kept');
  };
  close();
  await seenNow();
  equal(await seenNow(), 'hidden');
  open('echo');
  await seenNow();
  equal(await seenNow(), 'visible');
  say('a page learns that it is left, in time to keep what it has not kept yet');

  echo.press('便签');
  await clock.advance(100);
  echo.run('OrvoMobile.pushPage("detail/7")');
  await clock.advance(1000);
  echo.app.goBack();
  await clock.advance(1000);
  equal(echo.run('location.hash'), '#/notes');
  echo.run('OrvoMobile.pushPage("detail/8"); OrvoMobile.pageState({ note: "明天补货" })');
  await clock.advance(1000);
  phone.host.dispose();
  const later = startPhone(world, clock, kept);
  await clock.advance(4000);
  const again = await showApp(later, clock, 'echo');
  equal(again.run('[location.hash, OrvoMobile.pageState().note].join()'), '#/detail/8,明天补货');
  again.app.goBack();
  await clock.advance(1000);
  equal(again.run('location.hash'), '#/notes');
  again.app.goBack();
  await clock.advance(1000);
  equal(later.deps.appViews.getState().activeId, null);
  say('after the end of the process an app is where it was left, with its way back, what was written in it, and out');

  const links = await showApp(later, clock, 'links');
  const tap = (row: number) => later.state().openMobileAppLink(`orvo-app://links/view?page=b&select=row-${row}`);
  const taps = await later.finish(Promise.all([tap(2), tap(3)]));
  equal(taps?.status, 'fulfilled');
  await clock.advance(2000);
  equal(links.run('document.getElementById("said").textContent'), 'b row-3');
  equal(links.run('document.querySelector("[data-orvo-link-highlight]").textContent'), 'b 3');
  const nowhere = await later.finish(later.state().openMobileAppLink('orvo-app://word-garden'));
  deepEqual(nowhere, { status: 'fulfilled', value: { ok: false, code: 'app_not_installed' } });
  say('a link marks its row, of two taps the second one; where the computer has no such app, that is said');
  later.host.dispose();
}
