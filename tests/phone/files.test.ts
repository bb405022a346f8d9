// Files that come and go on the phone, in the script that Android gets.
import { getConfig } from 'expo/config';
import { createHash } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { afterAll, afterEach, beforeAll, expect, it } from 'vitest';
import { startSandbox, type Sandbox } from '../../sandbox/main';
import { createSurroundings } from './media';
import { settled, startPhone } from './phone';

const scripts = 'dist-phone/_expo/static/js/android';
const { exp } = getConfig('.', { isPublicConfig: true });
const folder = mkdtempSync(join(tmpdir(), 'phone-'));
let sandbox: Sandbox;
let bundle: string;
let phone: ReturnType<typeof startPhone>;

const start = (surroundings = createSurroundings()) => {
  const config = { ...exp, extra: { ...exp.extra, environment: 'test', ...sandbox.world.settings } };
  phone = startPhone({ bundle, folder, config, surroundings });
  // At home.
  phone.tell('netInfo.networkStatusDidChange', { type: 'wifi', isConnected: true, isInternetReachable: true, details: {} });
  return phone;
};
beforeAll(async () => {
  bundle = readFileSync(join(scripts, readdirSync(scripts)[0] ?? ''), 'utf8');
  sandbox = await startSandbox();
  start();
  await phone.type('请输入 11 位手机号', '13800138001');
  await phone.type('请输入登录密码', 'Orvo2027');
  await phone.press('我已阅读并同意');
  await phone.press('登 录');
  await phone.press('晓禾的工作电脑');
  await phone.see('tidewater-3');
});
afterEach(({ task }) => {
  if (task.result?.state === 'fail') console.error(`The phone showed: ${phone.texts().join(' | ')}`);
  phone.end();
});
afterAll(async () => {
  await sandbox.stop();
  rmSync(folder, { recursive: true });
});

const digestOf = (bytes: string | Uint8Array) => createHash('sha256').update(bytes).digest('hex');
const prompts = () => sandbox.world.log.find({ method: 'POST', path: /\/prompt$/ }).map(({ body }) => body);

it('takes two photos out of the library, and sends them with a message', async () => {
  const photo = (name: string) => ({ name, mimeType: 'image/jpeg', bytes: `a photo called ${name}`, width: 4000, height: 3000 });
  phone.surroundings.picks.push([photo('lamp.jpg'), photo('shop.jpg')]);
  await phone.press('添加附件');
  await phone.press('相册');
  await phone.see('lamp.jpg');
  await phone.type('消息输入框', '照着改');
  await phone.press('发送');
  const sentOrAgain = async () => {
    // On a machine that stands still for seconds calls run out of time: the message waits in its box, and the user presses again.
    if (phone.texts().some((text) => /超时|中断|失败/.test(text))) await phone.press('发送');
    return prompts().at(-1);
  };
  await expect.poll(sentOrAgain).toContain('照着改');
  // Such a machine may lose its way through the home network, too: then they wait for the message in the cloud.
  const staged = ['lamp.jpg', 'shop.jpg'].map((name) => `"(staging:${digestOf(photo(name).bytes).slice(0, 24)}|s5:[^"]+)"`);
  expect(prompts().at(-1)).toMatch(new RegExp(staged.join('.*')));
  expect(phone.complaints).toEqual([]);
});

it('sends a large document in parts, stands still for none of it, and says so when an answer breaks off', async () => {
  const { surroundings } = start();
  await phone.see('tidewater-3');
  const bytes = new Uint8Array(40_000_000).fill(9);
  surroundings.picks.push([{ name: '图纸.zip', mimeType: '', bytes }]);
  sandbox.world.faults.add({ path: '/upload/chunk', times: 1, cutAfter: 0 });
  await phone.press('添加附件');
  await phone.press('文件');
  await phone.see('图纸.zip');
  await phone.type('消息输入框', '看图纸');
  await phone.press('发送');
  await phone.see('附件传送已中断');
  await phone.press('发送');
  await expect.poll(() => prompts().at(-1)).toContain(`staging:${digestOf(bytes).slice(0, 24)}`);
  const parts = sandbox.world.log.find({ path: '/upload/chunk' }).map(({ path }) => /offset=\d+/.exec(path)?.[0]);
  expect(parts.slice(-2)).toEqual(['offset=0', 'offset=33554432']);
  expect(surroundings.frozenBy).toEqual([]);
  expect(phone.complaints).toEqual([]);
});

it('carries on with an upload to the paid pool after the system has ended it, part by part, and gets back what is made of it', async () => {
  const { world } = sandbox;
  const { direct } = world.computer('pc-studio');
  const ease = [world.faults.add({ door: 'lan', lose: 'request' }), world.faults.add({ path: '/parts/', method: 'PUT', delayMs: 700 })];
  direct.available = false;
  direct.cut();
  try {
    const { surroundings } = start();
    await phone.see('tidewater-3');
    const bytes = new Uint8Array(3_000_000).fill(5);
    surroundings.picks.push([{ name: '样片.mp4', mimeType: 'video/mp4', bytes }]);
    await phone.press('添加附件');
    await phone.press('文件');
    await phone.press('同意并上传');
    await phone.see('样片.mp4');
    const parts = () => world.log.find({ method: 'PUT', path: '/parts/' }).map(({ path }) => /parts\/\d+/.exec(path)?.[0]);
    // By then the phone has noted that the first one is there.
    await expect.poll(() => world.log.find({ path: '/parts/1/sign' }).length).toBe(1);
    phone.end();

    const next = start().surroundings;
    await expect.poll(() => world.log.find({ path: /heavy-transfers.*complete$/ }).length).toBe(1);
    expect(parts().at(-1)).toBe('parts/2');
    expect(parts().filter((part) => part === 'parts/0')).toHaveLength(1);

    phone.tell('url', { url: 'zezovur://heavy-pool' });
    await phone.press('分享，成片-样片.mp4');
    await expect.poll(() => next.given).toHaveLength(1);
    expect(digestOf(readFileSync(fileURLToPath(next.given[0] ?? '')))).toBe(digestOf(bytes));
    expect(phone.complaints).toEqual([]);
  } finally {
    for (const end of ease) end();
    direct.available = true;
  }
});

it('shows what an answer draws, and puts it among the photos of the phone', async () => {
  const { surroundings } = start();
  await phone.see('tidewater-3');
  await phone.type('消息输入框', '画图表');
  await phone.press('发送');
  const chart = '每周销量，短按查看大图，长按保存或分享';
  await phone.press(chart);
  await phone.press('关闭大图');
  await pause(300);
  const letGo = await phone.hold(chart);
  await pause(500);
  letGo();
  await phone.press('保存到相册');
  await phone.see('已保存到相册');
  const [saved = ''] = surroundings.photos;
  expect(saved).toMatch(/\/handed\/orvo-img-image-\d+\.png$/);
  expect(readFileSync(fileURLToPath(saved)).subarray(1, 4).toString()).toBe('PNG');
  expect(phone.complaints).toEqual([]);
});

/** On the page of shared files, when nothing is under way there. */
const removeShared = async (name: string) => {
  await expect.poll(() => phone.texts()).not.toContain('正在接收并保存文件…');
  await phone.press(`移除待接收文件 ${name}`);
  await expect.poll(() => phone.texts()).not.toContain(name);
};

it('has each file that another app has shared once, although the system ended it in between, and is at one home then', async () => {
  const { surroundings } = start();
  await phone.see('tidewater-3');
  const file = (name: string, mimeType: string) => ({ name, mimeType, bytes: `the text of ${name}` });
  phone.leave();
  surroundings.shared.push(file('合同 #1.pdf', 'application/pdf'), file('报价.csv', 'text/csv'), file('说明.txt', 'text/plain'));
  phone.tell('url', { url: 'zezovur://expo-sharing' });
  phone.comeBack();
  await phone.see('合同 #1.pdf');
  phone.end();

  start();
  await phone.see('说明.txt');
  await settled(500);
  expect(phone.texts().filter((text) => /合同|报价|说明/.test(text))).toHaveLength(3);
  phone.back();
  expect(phone.place).toBe('background');
  expect(phone.complaints).toEqual([]);
});

it('has what is shared while another file is still copied', async () => {
  const { surroundings } = start();
  await phone.see('tidewater-3');
  const share = (name: string) => {
    surroundings.shared.splice(0, Infinity, { name, mimeType: 'video/mp4', bytes: name });
    phone.tell('url', { url: 'zezovur://expo-sharing' });
  };
  surroundings.whileCopying = () => {
    surroundings.whileCopying = undefined;
    phone.leave();
    share('门口.mp4');
    phone.comeBack();
  };
  share('橱窗.mp4');
  await phone.see('橱窗.mp4');
  await phone.see('门口.mp4');
  expect(phone.complaints).toEqual([]);
});

it('says which shared file it could not read, and has the others', async () => {
  const { surroundings } = start();
  await phone.see('tidewater-3');
  const file = { mimeType: 'image/jpeg', bytes: 'a photo' };
  surroundings.shared.push({ ...file, name: '密.jpg', isSecret: true }, { ...file, name: '灯.jpg' });
  phone.tell('url', { url: 'zezovur://expo-sharing' });
  await phone.see('文件接收失败，请重新分享');
  await removeShared('密.jpg');
  await phone.press('返回新会话');
  await phone.see('灯.jpg');
  await settled();
  phone.back();
  expect(phone.place).toBe('background');
  expect(phone.complaints).toEqual([]);
});

it('says so when the phone is full, whichever way a file comes or goes, and leaves nothing half done', async () => {
  const { surroundings } = start();
  await phone.see('tidewater-3');
  const film = { name: '店铺.mp4', mimeType: 'video/mp4', bytes: new Uint8Array(40_000_000) };
  const pick = async (place: string, file = film) => {
    surroundings.picks.push([file]);
    await phone.press('添加附件');
    await phone.press(place);
  };
  const reason = '手机可用空间不足，附件未保存';
  surroundings.isFull = true;
  await pick('相册');
  await phone.see(reason);
  surroundings.isFull = false;
  await pick('文件');
  await phone.see('店铺.mp4');
  await expect.poll(() => phone.texts()).not.toContain(reason);
  surroundings.isFull = true;
  await pick('文件', { ...film, mimeType: '' });
  await phone.see(reason);
  await phone.type('消息输入框', '看看');
  await phone.press('发送');
  await phone.see('手机可用空间不足，请清理后重试');
  const left = ['ImagePicker', 'parts', 'picked'].flatMap((place) => readdirSync(join(folder, 'cache', place)));
  expect(left).toEqual([]);

  surroundings.shared.push(film);
  phone.tell('url', { url: 'zezovur://expo-sharing' });
  await phone.see('手机存储空间不足，请清理后重新分享');
  await removeShared('店铺.mp4');
  expect(phone.complaints).toEqual([]);
});

it('has a photo that was taken while the system had ended the app behind the camera', async () => {
  const { surroundings } = start();
  await phone.see('tidewater-3');
  surroundings.picks.push([{ name: '', mimeType: 'image/jpeg', bytes: 'a shop sign' }]);
  const ended = new Promise<void>((resolve) => {
    surroundings.behindCamera = () => {
      phone.end();
      resolve();
    };
  });
  await phone.press('添加附件');
  await phone.press('拍照');
  await ended;

  start();
  await phone.see('photo-');
  expect(phone.complaints).toEqual([]);
  expect(readdirSync(join(folder, 'cache/ImagePicker'))).toEqual([]);
});
