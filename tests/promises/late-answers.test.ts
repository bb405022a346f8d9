import { expect, it } from 'vitest';
import { troubles } from '../../sandbox/wire/troubles';
import { heldRowMessageId } from '../../src/features/control-plane/sessions/model/rows/row-cache';
import { connectedPhone } from '../whole-phone';

type Home = Awaited<ReturnType<typeof connectedPhone>>;

interface Change {
  readonly method: string;
  readonly path: string;
  readonly make: (home: Home) => Promise<unknown>;
  /** What the phone shows of it. */
  readonly shown: (home: Home) => unknown;
}

const TEA_MAP = '/Users/xiaohe/code/tea-map';
const row = ({ phone, resting }: Home) => phone.state().conversations.find(({ id }) => id === resting[0]);
const permission = ({ phone, resting }: Home) => phone.state().pendingPermissionsByConversation[resting[0] ?? '']?.[0];
const beAsked = async (home: Home) => {
  const { phone, resting, clock } = home;
  const session = resting[0] ?? '';
  await home.open(session);
  void phone.answer(phone.state().sendPrompt(session, '删除缓存'));
  while (permission(home) === undefined) await clock.advance(100);
};
const allow = (home: Home, hear: (text: string) => void) =>
  home.phone.state().respondToPermission(home.resting[0] ?? '', permission(home)?.id ?? '', 'once', hear);

const waiting = ({ computer, resting }: Home) => computer.engine.sessions.get(resting[0] ?? '')?.queue.length;

const changes: Readonly<Record<string, Change>> = {
  'a new name': {
    method: 'PATCH',
    path: '/agent/sessions/',
    make: ({ phone, resting }) => phone.state().renameSession(resting[0] ?? '', '春茶'),
    shown: (home) => row(home)?.title === '春茶',
  },
  'a permission': {
    method: 'POST',
    path: '/agent/permissions/',
    async make(home) {
      await beAsked(home);
      await allow(home, (text) => {
        throw new Error(text);
      });
    },
    shown: (home) => permission(home) === undefined,
  },
  'a new folder': {
    method: 'POST',
    path: '/agent/workspace/mkdir',
    make: ({ phone }) => phone.state().createWorkspaceDirectory(`${TEA_MAP}/新的`),
    shown: ({ world }) => world.log.find({ method: 'POST', path: 'mkdir', computer: 'pc-studio' }).length === 1,
  },
  'a pinned workspace': {
    method: 'PATCH',
    path: '/agent/workspace/meta',
    make: ({ phone }) => phone.state().patchWorkspaceMeta(TEA_MAP, { pinned: 5 }),
    shown: ({ phone }) => phone.state().workspaceMeta[TEA_MAP]?.pinned === 5,
  },
  'a message that was taken back': {
    method: 'DELETE',
    path: '/queue/',
    async make(home) {
      const { phone, resting, clock, world } = home;
      const session = resting[0] ?? '';
      await home.open(session);
      world.pace.speed = 0.3;
      void phone.answer(phone.state().sendPrompt(session, '一起查一下'));
      await clock.advance(800);
      void phone.answer(phone.state().sendPrompt(session, '这句不算'));
      await clock.advance(200);
      const held = phone.state().activeSessionRows.findLast(({ kind }) => kind === 'held');
      const id = heldRowMessageId(held?.id ?? '');
      if (id === null) throw new Error('nothing waits');
      await phone.state().recallQueuedMessage(session, id);
    },
    shown: ({ phone }) => !JSON.stringify(phone.state().activeSessionRows).includes('这句不算'),
  },
  'a queue that goes on': {
    method: 'POST',
    path: '/queue/drain',
    async make(home) {
      const { phone, resting, clock, computer } = home;
      const session = resting[0] ?? '';
      await home.open(session);
      for (const text of ['第一条', '第二条', '第三条']) {
        await computer.otherDevice.send(session, text);
        await clock.advance(200);
      }
      for (let stops = 0; stops < 2; stops++) {
        void phone.state().stopGeneration(session);
        await clock.advance(2000);
      }
      if (waiting(home) !== 1) throw new Error('nothing waits');
      await phone.state().drainQueuedMessages(session);
    },
    shown: (home) => waiting(home) === 0,
  },
  'another workspace': {
    method: 'POST',
    path: '/agent/workspace',
    make: ({ phone }) => phone.state().selectWorkspaceDirectory(TEA_MAP),
    shown: ({ phone }) => phone.state().currentWorkspacePath === TEA_MAP,
  },
};

const lostAnswers = {
  'comes too late': { replyMs: 6500 },
  'is lost in some proxy': { instead: { status: 502, headers: { 'content-type': 'text/html' }, body: '<html>' } },
} as const;

it.each(
  Object.entries(changes).flatMap(([name, change]) =>
    Object.entries(lostAnswers).map(([how, trouble]) => ({ name, how, change, trouble })),
  ),
)('$name counts as done though the answer to it $how', async ({ change: { method, path, make, shown }, trouble }) => {
  const home = await connectedPhone();
  home.world.faults.add({ method, path, times: 1, ...trouble });
  expect(await home.phone.finish(make(home))).toMatchObject({ status: 'fulfilled' });
  expect(shown(home)).toBe(true);
});

it.each([401, 409, 429, 500])('what was asked is there again at once when its answer is refused with %i', async (status) => {
  const home = await connectedPhone();
  await beAsked(home);
  home.world.faults.add(troubles.refuse('/agent/permissions/', status, 'not_now', 1));
  const told: string[] = [];
  expect(await home.phone.answer(allow(home, (text) => void told.push(text)))).toBe(false);
  expect([told.length, permission(home)]).toEqual([1, expect.anything()]);
});

it('waits longer for what can be had only once: a login by a code, and a new invitation', async () => {
  const { phone, world } = await connectedPhone();
  await phone.answer(phone.state().sendAccountLoginCode('13800138001'));
  const before = phone.state().accountAccessToken;
  world.faults.add({ path: '/auth/login/code', times: 1, replyMs: 6500 });
  await phone.answer(phone.state().loginToAccountByCode('13800138001', world.account.codes.messages.at(-1)?.code ?? ''));
  expect(phone.state().accountAccessToken).not.toBe(before);
  world.faults.add({ path: '/invites', times: 1, replyMs: 6500 });
  expect(await phone.answer(phone.state().friendCommand('invite.create'))).toMatchObject({ token: expect.any(String) });
});
