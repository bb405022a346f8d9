// Whatever happens to the first messages of new sessions, their words and pictures are with the computer or in a box that the user
// sees, and something else can be sent.
import { expect, it } from 'vitest';
import { fieldsOf } from '../../lib/json';
import type { FaultRule } from '../../sandbox/wire/faults';
import { buildSnapshotOwner, identityOf } from '../../src/features/control-plane/core/snapshot-owner';
import { createStorageProcess } from '../../src/platform/storage-faults';
import { createDice } from '../dice';
import { openHome } from '../home-page';
import { connectedPhone, startPhone } from '../whole-phone';

const messageOf = (text: string) => ({ text, attachments: [], model: null, thinkingLevel: null });

async function enter() {
  const { phone, clock, world, kept, computer } = await connectedPhone();
  const { state, finish, deps } = phone;
  await finish(state().refreshHomeModel());
  const home = openHome(phone);
  const { draft } = home.look();
  if (draft === null) throw new Error('no draft');
  const place = [draft.ownerKey, draft.key] as const;
  return { phone, clock, world, kept, computer, state, finish, home, drafts: deps.drafts, place };
}

it.each(['sends another one', 'chooses another workspace'])('tells of a first message that was lost, though its user %s', async (what) => {
  const { state, clock, world, finish, drafts, place } = await enter();
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, delayMs: 60_000, lose: 'request' });
  void state().startPendingFirstMessage(messageOf('甲'));
  await clock.advance(1000);
  if (what === 'sends another one') {
    void state().startPendingFirstMessage(messageOf('乙'));
    await clock.advance(1000);
    await state().consumePendingFirstMessage();
  } else await finish(state().selectWorkspaceDirectory(state().workspaceRecents.at(-1) ?? ''));
  await clock.advance(10_000);
  expect(state().pendingFirstMessage).toMatchObject({ text: '甲', status: 'error' });
  expect((await drafts.loadComposerDraft(...place))?.text).toBe('甲');
});

it('gives a first message back that was lost, while another one is still unclear', async () => {
  const { state, clock, world, computer, drafts, place } = await enter();
  computer.engine.turns.doubtNext(1e9);
  void state().startPendingFirstMessage(messageOf('甲'));
  await clock.advance(2000);
  const { sessionId = '' } = state().pendingFirstMessage ?? {};
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, delayMs: 60_000 });
  void state().startPendingFirstMessage(messageOf('乙'));
  await clock.advance(1000);
  const heal = world.faults.add({ method: 'GET', lose: 'request' });
  world.lines.break();
  await clock.advance(10_000);
  expect(state().pendingFirstMessage).toMatchObject({ text: '乙', status: 'unconfirmed' });
  heal();
  // The first answer comes last.
  world.faults.add({ method: 'GET', path: sessionId, delayMs: 500 });
  world.lines.break();
  await clock.advance(10_000);
  expect([state().pendingFirstMessage?.status, (await drafts.loadComposerDraft(...place))?.text]).toEqual(['error', '乙']);
});

it('leaves a first message where one page of the browser has given it back, when another asks after it, too', async () => {
  const { phone, state, clock, world, kept, drafts, place } = await enter();
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, delayMs: 60_000 });
  void state().startPendingFirstMessage(messageOf('甲'));
  await clock.advance(1000);
  const heal = world.faults.add({ method: 'GET', lose: 'request' });
  world.lines.break();
  await clock.advance(10_000);
  const other = startPhone(world, clock, kept);
  await clock.advance(100);
  other.networkInfo.set({ type: 'none', connected: false });
  heal();
  world.lines.break();
  await clock.advance(15_000);
  expect([phone, other].map((page) => page.state().pendingFirstMessage?.status)).toEqual(['error', 'unconfirmed']);
  other.networkInfo.set({ type: 'wifi', connected: true });
  await clock.advance(15_000);
  expect([other.state().pendingFirstMessage?.status, (await drafts.loadComposerDraft(...place))?.text]).toEqual(['error', '甲']);
});

it('shuts nobody out whose computer cannot say what became of a first message', async () => {
  const { state, clock, world, home } = await enter();
  world.faults.add({ method: 'POST', path: '/prompt', times: 1, delayMs: 60_000 });
  const heal = world.faults.add({ method: 'GET', path: '/messages', answer: { status: 500 } });
  void state().startPendingFirstMessage(messageOf('甲'));
  await clock.advance(10_000);
  expect([state().pendingFirstMessage?.status, home.canSend()]).toEqual(['unconfirmed', true]);
  void state().startPendingFirstMessage(messageOf('乙'));
  await clock.advance(2000);
  expect(state().pendingFirstMessage).toMatchObject({ text: '乙', status: 'ready' });
  // The same words once more could be there twice.
  void state().startPendingFirstMessage(messageOf('甲'));
  await clock.advance(2000);
  expect(state().pendingFirstMessage).toMatchObject({ text: '甲', status: 'unconfirmed' });
  heal();
  await clock.advance(20_000);
  expect(state().pendingFirstMessage).toMatchObject({ text: '甲', status: 'error' });
});

it('gives a first message back with its pictures when it is taken back before it has left', async () => {
  const { phone, state, clock, finish, drafts, place } = await enter();
  const picture = {
    stagingId: 'inline:1',
    inlineDataUrl: 'data:image/png;base64,AAAA',
    name: 'a',
    mime: 'image/png',
    size: 3,
    kind: 'image',
  } as const;
  const content = { text: '甲', attachments: [picture], selection: { start: 0, end: 0 } };
  await drafts.saveComposerDraft(...place, content);
  const draftHandoff = await drafts.prepareDraftHandoff(...place, content);
  phone.networkInfo.set({ type: 'none', connected: false });
  void state().startPendingFirstMessage({
    ...messageOf('甲'),
    attachments: [{ mime: picture.mime, url: picture.inlineDataUrl }],
    draftHandoff,
  });
  await clock.advance(300);
  await finish(state().withdrawPendingFirstMessage(state().pendingFirstMessage?.clientRequestId ?? ''));
  expect(await drafts.loadComposerDraft(...place)).toMatchObject({ text: '甲', attachments: [picture] });
});

it('leaves every letter in front of whoever writes while the computer goes to another workspace', async () => {
  const { home, clock, computer } = await enter();
  const { editor } = home;
  const write = async (letters: string) => {
    for (const letter of letters) {
      const next = editor.store.getState().text + letter;
      editor.write(next, next.length);
      await clock.advance(60);
    }
  };
  await write('what is written');
  void computer.otherDevice.chooseWorkspace('/Users/xiaohe/code/tea-map');
  await write(' at home');
  await clock.advance(1000);
  expect([home.look().workspace, editor.store.getState().text]).toEqual(['/Users/xiaohe/code/tea-map', 'what is written at home']);
});

const refusal = { status: 400, headers: { 'content-type': 'application/json' }, body: '{"error":{"code":"no"}}' };
const onTheWay: readonly FaultRule[] = [
  { lose: 'request' },
  { lose: 'reply' },
  { silent: true },
  { delayMs: 8000 },
  { replyMs: 7000 },
  { answer: { status: 502 } },
  { instead: { status: 502 } },
  { answer: refusal },
];
const troubles: readonly FaultRule[] = [
  ...['/agent/sessions', '/prompt'].flatMap((path) => onTheWay.map((rule) => ({ ...rule, method: 'POST', path, times: 1 }))),
  ...onTheWay.slice(0, 6).map((rule) => ({ ...rule, method: 'GET', path: '/messages', times: 3 })),
  { path: '/agent/events', muteAfter: 2, times: 1 },
  { delayMs: 800, times: 20 },
];

/** Plays a dozen deeds and troubles in an order of chance, lets everything calm down, and answers what broke the promise. */
async function play(seed: number): Promise<readonly string[]> {
  const { random, pick } = createDice(seed);
  const { world, clock, kept, computer, ...first } = await connectedPhone();
  let { phone } = first;
  let process = createStorageProcess();
  let home = openHome(phone);
  const state = () => phone.state();
  const refresh = () =>
    void state()
      .refreshHomeModel()
      .catch(() => undefined);
  refresh();

  /** `writes`: so many of them until the app is killed. */
  const restart = async (writes = Infinity) => {
    phone.host.dispose();
    let left = writes;
    process = createStorageProcess(({ kind }) =>
      kind === 'change' && --left === 0 ? pick(['end-before', 'end-after'] as const) : undefined,
    );
    phone = startPhone(world, clock, kept, process);
    await clock.advance(300);
    home = openHome(phone);
    refresh();
  };
  const wait = async (ms: number) => {
    for (let waited = 0; waited < ms; waited += 100) {
      await clock.advance(100);
      home.follow();
      if (process.ended) await restart();
    }
  };

  const sent: { readonly text: string; readonly picture?: string }[] = [];
  let written = 0;
  const attach = async (name: string): Promise<string> => {
    const { drafts, platform } = phone.deps;
    const { draft } = home.look();
    if (draft === null) throw new Error('no draft');
    const place = [draft.ownerKey, draft.key] as const;
    const uri = `${platform.files.cacheDirectory}${name}`;
    platform.files.writeText(uri, name);
    const size = name.length;
    const localRef = await drafts.retainDraftAttachmentBytes(...place, uri, size);
    const attachment = { stagingId: '', name, mime: 'image/jpeg', size, kind: 'image', localRef } as const;
    await drafts.changeComposerDraft(...place, { kind: 'attachment', attachment });
    return localRef.sha256;
  };
  const write = async () => {
    home.back();
    await wait(100);
    const { draft } = home.look();
    const text = `words ${++written}`;
    home.write(text);
    let picture: string | undefined;
    if (random() < 0.4)
      attach(`${written}.jpg`).then(
        (id) => (picture = id),
        () => undefined,
      );
    // What was written a moment before a kill may be lost.
    await wait(300);
    if (draft === null || !home.canSend() || !home.editor.store.getState().text.includes(text)) return;
    sent.push({ text, ...(picture !== undefined && { picture }) });
    void home.press();
  };
  const deeds: readonly (readonly [weight: number, deed: () => void | Promise<void>])[] = [
    [6, () => void world.faults.add(pick(troubles))],
    [5, write],
    [2, () => home.back()],
    [2, () => void home.pressOffer().catch(() => undefined)],
    [
      2,
      () =>
        void state()
          .selectWorkspaceDirectory(pick(state().workspaceRecents))
          .then(refresh, () => undefined),
    ],
    [2, () => restart(random() < 0.5 ? 1 + Math.floor(random() * 12) : undefined)],
    [1, () => world.lines.break()],
    [1, () => computer.engine.restart()],
    [1, () => phone.networkInfo.set({ type: pick(['none', 'wifi', 'cellular']), connected: true })],
    [1, () => phone.appState.set(pick(['background', 'active']))],
  ];
  const bag = deeds.flatMap(([weight, deed]) => Array.from({ length: weight }, () => deed));
  for (let left = 14; left > 0; left--) {
    await pick(bag)();
    await wait(pick([100, 400, 1500, 6000]));
  }

  world.faults.clear();
  phone.networkInfo.set({ type: 'wifi', connected: true });
  phone.appState.set('active');
  home.back();
  for (let left = 3; left > 0; left--) {
    refresh();
    await wait(15_000);
  }
  const parts = computer.engine.sessions
    .all()
    .flatMap(({ items }) => items)
    .flatMap(({ message }) => (message.role === 'user' ? message.parts : []));
  // What is written goes along from workspace to workspace.
  const boxes = state().workspaceRecents.map(
    (workspacePath) => [buildSnapshotOwner({ ...identityOf(state()), workspacePath }), `home:${workspacePath}`] as const,
  );
  const drafts = await Promise.all(boxes.map((place) => phone.deps.drafts.loadComposerDraft(...place)));
  const texts = [...parts, ...drafts].flatMap((one) => one?.text?.split('\n') ?? []);
  const pictures = [
    ...parts.map(({ image }) => fieldsOf(image)['assetId']),
    ...drafts.flatMap((draft) => draft?.attachments.map(({ localRef }) => localRef?.sha256) ?? []),
  ];
  const times = (all: readonly unknown[], one: unknown) => all.filter((other) => other === one).length;
  const broken = sent.flatMap(({ text, picture }) => [
    ...(times(texts, text) === 1 ? [] : [`${text}: ${times(texts, text)} times`]),
    ...(picture === undefined || times(pictures, picture) === 1 ? [] : [`its picture: ${times(pictures, picture)} times`]),
  ]);
  if (!home.canSend()) broken.push('home is shut');
  phone.host.dispose();
  return broken;
}

it('keeps the promise in whatever order things happen', async () => {
  const broken: string[] = [];
  for (let seed = 1; seed <= Number(process.env['SEEDS'] ?? 60); seed++)
    broken.push(...(await play(seed)).map((what) => `seed ${seed}: ${what}`));
  expect(broken).toEqual([]);
});
