import { describe, expect, it } from 'vitest';
import { wait } from '../../lib/clock';
import { createManualClock, type ManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld, type World } from '../../sandbox/world';
import { pcCacheOwner, workspaceSnapshotOwner } from '../../src/features/control-plane/core/owner-keys';
import { identityOf } from '../../src/features/control-plane/core/snapshot-owner';
import { controlSnapshotOwner } from '../../src/features/control-plane/storage/model/snapshot-format';
import { createStorageProcess, type StorageFault, type StorageProcess } from '../../src/platform/storage-faults';
import { createMemoryRuntime } from '../memory-runtime';
import { connectedPhone, newPhone, startPhone, type KeptByPhone, type WholePhone } from '../whole-phone';

const xiaohe = { id: '204811', phone: '13800138001', computers: ['pc-studio', 'pc-study', 'pc-attic'] };
const mara = { id: '204977', phone: '13800138002', computers: ['pc-nordlicht'] };
const people = [xiaohe, mara];
const password = 'Orvo2027';

type Trouble = 'lose request' | 'lose reply' | 'silent' | number;

interface Home {
  readonly clock: ManualClock;
  readonly world: World;
  readonly kept: KeptByPhone;
  /** What the next request meets. */
  trouble?: (() => Trouble | undefined) | undefined;
}

interface Fault {
  readonly process?: StorageProcess;
  readonly met: () => number;
}

function open(home: Home, process?: StorageProcess): WholePhone {
  const { world, clock, kept } = home;
  const http: World['http'] = {
    async request(request) {
      const trouble = home.trouble?.();
      if (trouble === 'lose request') throw new TypeError('network request failed');
      if (trouble === 'silent') await wait(clock, Infinity, request.signal);
      const reply = await world.http.request(request);
      if (trouble === 'lose reply') throw new TypeError('network request failed');
      return typeof trouble === 'number' ? { ...reply, status: trouble } : reply;
    },
  };
  return startPhone({ ...world, http }, clock, kept, process);
}

async function settleIn(home: Home, process?: StorageProcess): Promise<WholePhone> {
  const phone = open(home, process);
  await home.clock.advance(10);
  return phone;
}

async function moveIn(): Promise<Home & { readonly phone: WholePhone }> {
  const clock = createManualClock();
  const home = { clock, world: createWorld({ clock, random: createSeededRandom(1), chores: 0 }), kept: newPhone() };
  return { ...home, phone: await settleIn(home) };
}

const copyOf = ({ saved, texts }: KeptByPhone): KeptByPhone => ({ saved: new Map(saved), texts: new Map(texts) });

/** Ends the app and starts it again on what it had kept. */
async function restart(home: Home, phone: WholePhone): Promise<WholePhone> {
  phone.host.dispose();
  return settleIn(home);
}

const shown = ({ state }: WholePhone) => {
  const { accountUser, selectedDeviceId, deviceSelectionState, error } = state();
  return [accountUser?.id, selectedDeviceId, deviceSelectionState, error];
};

describe('an account on the phone', () => {
  it('is there again after a restart, with the computer that its user chose', async () => {
    const home = await moveIn();
    const { phone, world } = home;
    await phone.finish(phone.state().loginToAccount(` ${xiaohe.phone} `, 'wrong'));
    expect(phone.state().error).toBe('请求失败：401 手机号或密码不正确。若尚未设置密码，请用验证码登录，或选择“设置 / 忘记密码”。');
    await phone.finish(phone.state().loginToAccount(` ${xiaohe.phone} `, password));
    expect(shown(phone)).toEqual([xiaohe.id, null, 'required', null]);
    expect(phone.state().availableDevices.map(({ id, status }) => `${id} ${status}`)).toEqual([
      'pc-studio online',
      'pc-attic online',
      'pc-study offline',
    ]);
    await phone.finish(phone.state().connectToDevice('pc-study'));
    expect(shown(phone)).toEqual([xiaohe.id, null, 'required', '这台电脑当前离线，请在电脑端登录后重试']);
    await phone.finish(phone.state().connectToDevice('pc-attic'));
    expect(shown(phone).slice(0, 3)).toEqual([xiaohe.id, 'pc-attic', 'selected']);

    // Nobody answers: what was there is shown all the same.
    world.faults.add({ lose: 'request' });
    const later = await restart(home, phone);
    expect(shown(later).slice(0, 3)).toEqual([xiaohe.id, 'pc-attic', 'selected']);
    expect(later.state().availableDevices.map(({ status }) => status)).toEqual(['offline', 'offline', 'offline']);
    later.host.dispose();
  });

  it('leaves nothing to the next one, and finds its computer when it is back', async () => {
    const home = await moveIn();
    const { phone, world } = home;
    const { state } = phone;
    await phone.finish(state().loginToAccount(xiaohe.phone, password));
    await phone.finish(state().connectToDevice('pc-studio'));

    await phone.finish(state().sendAccountLoginCode(mara.phone));
    expect(state().notice).toEqual({ source: 'account', kind: 'info', text: '验证码已发送，请查看短信或本地日志' });
    const code = world.account.codes.messages.at(-1)?.code ?? '';
    await phone.finish(state().loginToAccountByCode(mara.phone, ` ${code} `));
    expect(shown(phone)).toEqual([mara.id, null, 'required', null]);
    expect(state().availableDevices.map(({ id }) => id)).toEqual(['pc-nordlicht']);
    expect(state().runtimeConfig).toMatchObject({ deviceId: '', pcBaseUrl: '', workspacePath: '' });
    expect(home.kept.saved.get('orvo.mobile.account-session')).not.toContain(xiaohe.id);

    await phone.finish(state().logoutAccount());
    expect([...shown(phone), state().availableDevices.length]).toEqual([undefined, null, 'required', null, 0]);
    expect(home.kept.saved.has('orvo.mobile.account-session')).toBe(false);
    await phone.finish(state().loginToAccount(xiaohe.phone, password));
    expect(shown(phone).slice(0, 3)).toEqual([xiaohe.id, 'pc-studio', 'selected']);
    phone.host.dispose();
  });

  it.each<[string, Parameters<World['faults']['add']>[0]]>([
    ['is late', { path: '/login/password', replyMs: 7000 }],
    ['that follows is lost', { path: '/user/profile', lose: 'reply', times: 3 }],
    ['that follows is that of a gateway', { path: '/user/profile', answer: { status: 502 }, times: 3 }],
  ])('gets in with one password or code, though the answer %s', async (_, trouble) => {
    const { phone, world } = await moveIn();
    world.faults.add(trouble);
    await phone.finish(phone.state().loginToAccount(xiaohe.phone, password));
    expect(phone.state().accountUser?.id).toBe(xiaohe.id);
    expect(world.log.find({ path: '/login/password' })).toHaveLength(1);
    phone.host.dispose();
  });

  it('says so when its reads are given up, and goes on by itself when the network is back', async () => {
    const { phone, world, clock } = await moveIn();
    const { state, networkInfo, appState } = phone;
    const logInWhile = async (path: string, giveUp: () => void) => {
      const end = world.faults.add({ path, delayMs: 5000 });
      const login = state().loginToAccount(xiaohe.phone, password);
      await clock.advance(1000);
      giveUp();
      await phone.finish(login);
      end();
      return shown(phone);
    };
    // After 15 seconds in the back.
    appState.set('background');
    await clock.advance(14_500);
    expect(await logInWhile('/user/profile', () => undefined)).toEqual([undefined, null, 'required', 'Orvo 账号登录失败']);

    appState.set('active');
    const whichComputers = await logInWhile('/mobile/devices', () => {
      networkInfo.set({ type: 'none', connected: false });
    });
    expect(whichComputers).toEqual([xiaohe.id, null, 'required', '获取设备列表失败']);
    networkInfo.set({ type: 'wifi', connected: true });
    await clock.advance(1000);
    expect(state().availableDevices.map(({ status }) => status)).toEqual(['online', 'online', 'offline']);
    phone.host.dispose();
  });

  it.each([
    ['if the phone has worked with it', true, 'pc-attic'],
    ['not if it has never reached it', false, null],
  ])('keeps the computer that an older version had in its configuration: %s', async (_, hasWorked, computer) => {
    const home = await moveIn();
    const { phone, kept, clock } = home;
    await phone.finish(phone.state().loginToAccount(xiaohe.phone, password));
    const config = { ...phone.state().runtimeConfig, deviceId: 'pc-attic', workspacePath: '/attic' };
    const owner = controlSnapshotOwner(pcCacheOwner({ ...config, accountId: xiaohe.id }) ?? '');
    const { snapshots } = createMemoryRuntime(undefined, {}, { texts: kept.texts, clock }).deps;
    if (hasWorked) await snapshots.commit(owner, [{ domain: 'sessions', key: 'list', data: [] }]);
    kept.saved.set('orvo.mobile.runtime-config', JSON.stringify(config));
    const { runtimeConfig, selectedDeviceId } = (await restart(home, phone)).state();
    expect([selectedDeviceId, runtimeConfig.deviceId]).toEqual([computer, computer ?? '']);
  });

  type Act = (phone: WholePhone) => Promise<unknown>;
  const logIn =
    (person: typeof mara, secret = password): Act =>
    ({ state }) =>
      state().loginToAccount(person.phone, secret);
  const logOut: Act = ({ state }) => state().logoutAccount();
  const nothing: Act = () => Promise.resolve();

  // Mara is signed in. The second act comes while the first, or the start of the app, is under way: at its first request or
  // call on storage, then at its second, until it comes too late.
  it.each<[string, 'at the start' | 'later', Act, Act, (string | undefined)[]]>([
    ['a login and another', 'later', logIn(xiaohe), logIn(mara), [mara.id]],
    ['a login and a refused one', 'later', logIn(xiaohe), logIn(mara, 'wrong'), [mara.id, xiaohe.id]],
    ['a login and a logout', 'later', logIn(xiaohe), logOut, [undefined]],
    ['a logout and a refused login', 'later', logOut, logIn(xiaohe, 'wrong'), [undefined]],
    ['a login', 'at the start', nothing, logIn(xiaohe), [xiaohe.id]],
    ['a logout', 'at the start', nothing, logOut, [undefined]],
  ])('is the same now and after a restart: %s, %s', async (_, when, first, second, outcomes) => {
    const { phone: before, ...place } = await moveIn();
    await before.finish(logIn(mara)(before));
    before.host.dispose();
    for (let point = 1, interrupted = true; interrupted; point++) {
      const home = { ...place, kept: copyOf(place.kept) };
      const seconds: Promise<unknown>[] = [];
      let callsLeft = when === 'later' ? 0 : point;
      const interrupt = () => {
        if (--callsLeft === 0) seconds.push(Promise.resolve().then(() => second(phone)));
        return undefined;
      };
      home.trouble = interrupt;
      const phone: WholePhone = open(home, createStorageProcess(interrupt));
      if (when === 'later') {
        await home.clock.advance(10);
        callsLeft = point;
      }
      await phone.finish(first(phone));
      await phone.finish(Promise.all(seconds));
      callsLeft = 0;
      interrupted = seconds.length > 0;
      const { hydrated, accountUser, selectedDeviceId } = phone.state();
      const later = await restart(home, phone);
      expect([hydrated, accountUser?.id, selectedDeviceId], `point ${point}`).toEqual([true, ...shown(later).slice(0, 2)]);
      expect(interrupted ? outcomes : [accountUser?.id], `point ${point}`).toContain(accountUser?.id);
      later.host.dispose();
    }
  });

  it('goes by what the user did last, however late storage answers', async () => {
    const { phone: before, ...home } = await moveIn();
    await before.finish(logIn(mara)(before));
    before.host.dispose();
    let hold: Promise<void> | undefined;
    const storage = createStorageProcess();
    const slow: StorageProcess = {
      ...storage,
      async call(kind, key, run) {
        const held = kind === 'read' ? hold : undefined;
        const result = await storage.call(kind, key, run);
        await held;
        return result;
      },
    };
    /** Has the first act read what there is, and go on only when the second is done. */
    const overtake = async (phone: WholePhone, first: () => Promise<unknown>, second: Act) => {
      let release = () => undefined as void;
      hold = new Promise((resolve) => {
        release = resolve;
      });
      const work = first();
      await home.clock.settle();
      hold = undefined;
      await phone.finish(second(phone));
      release();
      await phone.finish(work);
    };

    const phone = await settleIn(home, slow);
    const { retryDeviceSelection, connectToDevice } = phone.state();
    await overtake(phone, retryDeviceSelection, () => connectToDevice('pc-nordlicht'));
    expect(shown(phone).slice(0, 3)).toEqual([mara.id, 'pc-nordlicht', 'selected']);

    // A logout that storage refuses leaves the user signed in, with all that it has interrupted.
    const { saved } = home.kept;
    saved.delete = () => {
      throw new Error('busy');
    };
    await overtake(phone, retryDeviceSelection, logOut);
    expect(shown(phone).slice(0, 3)).toEqual([mara.id, 'pc-nordlicht', 'selected']);
    saved.delete = (key) => Map.prototype.delete.call(saved, key);
    phone.host.dispose();

    // A damaged choice holds the start up. Its user signs out and has all read again at once.
    const { texts } = home.kept;
    for (const [key, text] of texts) texts.set(key, text.replace('"pc-nordlicht"', '"pc-n0rdlicht"'));
    const damaged = await settleIn(home, slow);
    await home.clock.advance(10_000);
    expect([damaged.state().hydrated, shown(damaged)[0]]).toEqual([false, mara.id]);
    const { logoutAccount, hydrate } = damaged.state();
    await overtake(damaged, () => Promise.all([logoutAccount(), hydrate(true)]), nothing);
    expect([damaged.state().hydrated, shown(damaged)[0]]).toEqual([true, undefined]);
    damaged.host.dispose();
  });
});

it.each<[string, (home: Awaited<ReturnType<typeof connectedPhone>>) => Promise<unknown>, boolean]>([
  ['a user who signs out', ({ phone }) => phone.state().logoutAccount(), false],
  [
    'a login that has expired',
    ({ phone, world }) => {
      world.account.tokens.expireAccess();
      world.faults.add({ path: '/oauth/token', answer: { status: 400, body: '{"error":"invalid_grant"}' } });
      return phone.state().refreshAvailableDevices();
    },
    true,
  ],
])('keeps what exists only here, and copies only for one who comes back: %s', async (_, end, leavesCopies) => {
  const home = await connectedPhone();
  const { phone, kept, clock, resting } = home;
  // That somebody has signed out once is over when they come back.
  await phone.finish(phone.state().logoutAccount());
  await phone.finish(phone.state().loginToAccount(xiaohe.phone, password));
  await phone.finish(phone.state().connectToDevice('pc-studio'));
  await home.open(resting[0] ?? '');
  await phone.finish(phone.state().readWorkHistory({}, new AbortController().signal));
  const { packages, assets } = phone.services();
  await phone.answer(phone.state().refreshMobileApps());
  await phone.answer(phone.state().setMobileFavorite('tea-timer', true));
  await phone.answer(phone.state().refreshMobileFavorites());
  for (const app of phone.state().computerApps ?? []) if (app.id === 'tea-timer') await phone.answer(packages.installExtPackage(app));
  await phone.answer(assets.putLocal(new TextEncoder().encode('a sent photo'), 'session-image', false));
  await phone.answer(assets.putLocal(new TextEncoder().encode('saved by an app'), 'echo'));
  const title = phone.state().conversations.find(({ id }) => id === resting[0])?.title ?? '';
  const { saveComposerDraft, hasUnsent } = phone.deps.drafts;
  expect(await hasUnsent(xiaohe.id)).toBe(false);
  await saveComposerDraft(workspaceSnapshotOwner(identityOf(phone.state())) ?? '', 'home:', {
    text: 'an idea',
    attachments: [],
    selection: { start: 0, end: 0 },
  });
  expect([await hasUnsent(xiaohe.id), await hasUnsent(mara.id)]).toEqual([true, false]);

  const shared = `${phone.files.cacheDirectory}orvo-session-1.html`;
  phone.files.writeText(shared, title);

  const before = new Map(kept.texts);
  await phone.finish(end(home));
  expect(phone.state().accountUser).toBeNull();
  await clock.advance(60_000);
  // Another page of the app saves what it knows until it hears of it, and then starts anew.
  for (const [key, text] of before) if (text.includes(title)) kept.texts.set(key, text);
  const next = await restart(home, phone);
  await clock.advance(60_000);
  const written = Array.from(
    kept.files ?? [],
    ([path, { pieces }]) => path + pieces.map((piece) => new TextDecoder().decode(piece)).join(''),
  );
  const all = [...kept.saved, ...kept.texts, ...written].join('\n');
  expect(['an idea', 'saved by an app'].filter((words) => !all.includes(words))).toEqual([]);
  const copies = [title, 'orvo-session-1', '晓禾的工作电脑', 'tea-timer', '灯笼库存', 'a sent photo'];
  expect(copies.filter((words) => all.includes(words))).toEqual(leavesCopies ? copies : []);
  next.host.dispose();
});

it.each<[string, number, string, string | null]>([
  ['/mobile/devices', 403, '暂时无法刷新设备列表，请稍后重试', 'online online offline'],
  ['/mobile/devices', 500, '暂时无法确认电脑是否在线', 'offline offline offline'],
  ['/device-sessions', 500, '已刷新，2 台在线，1 台离线', 'online online offline'],
])('shows the computers that it knows when %s answers %i', async (path, status, message, statuses) => {
  const { phone, world } = await moveIn();
  await phone.finish(phone.state().loginToAccount(xiaohe.phone, password));
  world.faults.add({ path, answer: { status } });
  await phone.finish(phone.state().refreshAvailableDevices());
  const { deviceRefreshMessage, availableDevices } = phone.state();
  expect([deviceRefreshMessage, availableDevices.map((computer) => computer.status).join(' ')]).toEqual([message, statuses]);
  phone.host.dispose();
});

describe('a token that has expired', () => {
  const signIn = async () => {
    const home = await moveIn();
    await home.phone.finish(home.phone.state().loginToAccount(xiaohe.phone, password));
    home.world.account.tokens.expireAccess();
    return home;
  };
  const refresh = ({ phone }: Awaited<ReturnType<typeof signIn>>) => phone.finish(phone.state().refreshAvailableDevices());

  it('is renewed once for all calls, and the new one is kept even if it cannot be saved at once', async () => {
    const home = await signIn();
    const { phone, world, kept } = home;
    const set = kept.saved.set.bind(kept.saved);
    let refused = 0;
    kept.saved.set = (key, value) => {
      if (key !== 'orvo.mobile.account-session' || refused++ > 0) return set(key, value);
      throw new Error('busy');
    };
    await refresh(home);
    expect([phone.state().deviceRefreshState, world.log.find({ path: '/oauth/token' }).length, refused]).toEqual(['success', 1, 2]);
    world.account.tokens.expireAccess();
    expect(shown(await restart(home, phone)).slice(0, 1)).toEqual([xiaohe.id]);
  });

  it('is waited for on a slow line, where a second try would be refused', async () => {
    const home = await signIn();
    home.world.faults.add({ path: '/oauth/token', replyMs: 12_000 });
    await refresh(home);
    expect(home.phone.state().deviceRefreshState).toBe('error');
    await home.clock.advance(10_000);
    expect([home.phone.state().accountUser?.id, home.phone.state().deviceRefreshState]).toEqual([xiaohe.id, 'success']);
    home.phone.host.dispose();
  });

  it('does not bring a login back that another page of the app has ended', async () => {
    const home = await signIn();
    home.kept.saved.delete('orvo.mobile.account-session');
    await refresh(home);
    expect([home.phone.state().accountUser, home.kept.saved.has('orvo.mobile.account-session')]).toEqual([null, false]);
    home.phone.host.dispose();
  });

  it('is renewed with the newest one, whichever page of the app has got that', async () => {
    const home = await signIn();
    const { phone, world, kept } = home;
    const key = 'orvo.mobile.account-session';
    const session = JSON.parse(kept.saved.get(key) ?? '') as { readonly refreshToken: string };
    const other = world.account.tokens.refresh(session.refreshToken);
    kept.saved.set(key, JSON.stringify({ ...session, accessToken: other?.access_token, refreshToken: other?.refresh_token }));
    await refresh(home);
    // From here on the saved one is older than that of this page.
    kept.saved.set = () => {
      throw new Error('full');
    };
    for (let renewals = 0; renewals < 2; renewals++) {
      world.account.tokens.expireAccess();
      await refresh(home);
    }
    expect([phone.state().accountUser?.id, phone.state().deviceRefreshState]).toEqual([xiaohe.id, 'success']);
    phone.host.dispose();
  });

  it('is not replaced by that of the next account', async () => {
    const { phone, world } = await signIn();
    const { accountAccessToken: former, runtimeConfig } = phone.state();
    await phone.finish(phone.state().loginToAccount(mara.phone, password));
    world.account.tokens.expireAccess();
    const balanceWith = (token: string | null) =>
      phone.finish(phone.host.accountClient().getPointBalance(runtimeConfig.accountBaseUrl, token ?? ''));
    expect(await balanceWith(former)).toMatchObject({ reason: { status: 401 } });
    expect(await balanceWith(phone.state().accountAccessToken)).toMatchObject({ value: { balance: 9.3 } });
    expect(world.log.find({ path: '/user/points' }).length).toBe(3);
    phone.host.dispose();
  });

  it.each<[string, Parameters<World['faults']['add']>[0], boolean]>([
    ['the service says that the login is over', { answer: { status: 400, body: '{"error":"invalid_grant"}' } }, true],
    ['another refusal', { answer: { status: 400, body: '{"error":"try_later"}' } }, false],
    ['a fault of the service', { answer: { status: 500 } }, false],
    ['no answer', { silent: true }, false],
  ])('ends the login only when the service says so: %s', async (_, trouble, ends) => {
    const home = await signIn();
    home.world.faults.add({ path: '/oauth/token', ...trouble });
    await refresh(home);
    expect(home.phone.state().accountUser?.id).toBe(ends ? undefined : xiaohe.id);
    expect(home.phone.state().error === 'Orvo 账号登录已失效，请重新登录').toBe(ends);
    expect(home.kept.saved.has('orvo.mobile.account-session')).toBe(!ends);
    home.phone.host.dispose();
  });
});

it('signs a user out whose login is over also when storage refuses everything, and again at the next start', async () => {
  const home = await moveIn();
  const { phone, world, kept } = home;
  await phone.finish(phone.state().loginToAccount(xiaohe.phone, password));
  world.account.tokens.revoke(Number(xiaohe.id));
  const { saved } = kept;
  const refuse = () => {
    throw new Error('full');
  };
  Object.assign(saved, { set: refuse, delete: refuse });
  await phone.finish(phone.state().refreshAvailableDevices());
  expect([phone.state().accountUser, phone.state().error]).toEqual([null, 'Orvo 账号登录已失效，请重新登录']);
  expect(shown(await restart(home, phone))[0]).toBe(undefined);
});

// Signs in, chooses, signs in as somebody else, chooses, signs out: with a fault at the first request or call on storage, then
// at the second, until all goes untouched.
describe('a fault at every point of signing in, choosing and signing out', () => {
  const steps: readonly ((phone: WholePhone) => Promise<unknown>)[] = [
    ({ state }) => state().loginToAccount(xiaohe.phone, password),
    ({ state }) => state().connectToDevice('pc-studio'),
    ({ state }) => state().loginToAccount(mara.phone, password),
    ({ state }) => state().connectToDevice('pc-nordlicht'),
    ({ state }) => state().logoutAccount(),
  ];

  /** After how many steps the app ends. */
  const lengths = [1, 3, 4, 5];

  /** Signed in or signed out, and nothing of anybody else. Answers who is signed in. */
  const check = ({ state }: WholePhone) => {
    const { accountUser, accountAccessToken, accountRefreshToken, availableDevices, runtimeConfig, selectedDeviceId, hydrated } = state();
    const own = people.find(({ id }) => id === accountUser?.id);
    const tokens = [accountAccessToken, accountRefreshToken].map((token) => token?.split('.')[2]);
    const foreign = [...availableDevices.map(({ id }) => id), runtimeConfig.deviceId, selectedDeviceId ?? ''].filter(
      (id) => id !== '' && own?.computers.includes(id) !== true,
    );
    expect({ hydrated, tokens, foreign }).toEqual({ hydrated: true, tokens: [own?.id, own?.id], foreign: [] });
    return [own?.id, selectedDeviceId];
  };

  /** Lives on the phone for some steps, ends the app and looks at what the next start makes of it. */
  const live = async (length: number, home: Home, process: StorageProcess | undefined) => {
    const phone = await settleIn(home, process);
    await home.clock.advance(2000);
    for (const step of steps.slice(0, length)) if (process?.ended !== true) await phone.finish(step(phone));
    const left = process?.ended === true ? undefined : check(phone);
    home.trouble = undefined;
    const later = await restart(home, phone);
    await home.clock.advance(2000);
    const [user, computer] = check(later);
    // A choice that was saved and then failed comes into force here.
    if (left !== undefined) expect([user, left[1] && computer]).toEqual(left);
    later.host.dispose();
  };

  /** `prepare` sets the fault at a point up and answers how often it was met. */
  const atEveryPoint = async (lengths: readonly number[], prepare: (home: Home, point: number) => Fault) => {
    const { phone: first, ...place } = await moveIn();
    first.host.dispose();
    for (const length of lengths) {
      for (let point = 1, met = 1; met > 0; point++) {
        const home = { ...place, kept: copyOf(place.kept) };
        const fault = prepare(home, point);
        try {
          await live(length, home, fault.process);
        } catch (cause) {
          throw new Error(`${length} steps, point ${point}`, { cause });
        }
        met = fault.met();
      }
    }
  };

  it.each<[string, StorageFault, 'read' | 'change', boolean]>([
    ['refuses one change', 'fail', 'change', false],
    ['refuses every change from then on', 'fail', 'change', true],
    ['refuses one read', 'fail', 'read', false],
    ['ends with the app before a change', 'end-before', 'change', false],
    ['ends with the app after a change', 'end-after', 'change', false],
  ])('storage %s', async (_, fault, kind, lasting) => {
    expect.hasAssertions();
    await atEveryPoint(fault === 'fail' ? lengths : [steps.length], (_home, point) => {
      let met = 0;
      const process = createStorageProcess((call) => {
        if (call.kind !== kind || (lasting ? call.number < point : call.number !== point)) return undefined;
        met++;
        return fault;
      });
      return { process, met: () => met };
    });
  });

  it.each<[string, Trouble]>([
    ['is lost', 'lose request'],
    ['is done, and its answer is lost', 'lose reply'],
    ['is never answered', 'silent'],
    ['is refused', 401],
    ['meets a fault of the service', 500],
  ])('a request %s', async (_, trouble) => {
    expect.hasAssertions();
    await atEveryPoint(lengths, (home, point) => {
      let requests = 0;
      home.trouble = () => (++requests === point ? trouble : undefined);
      return { met: () => Number(requests >= point) };
    });
  });
});
