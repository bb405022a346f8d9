import { describe, expect, it } from 'vitest';
import { type Generation, generations } from '../../sandbox/cloud/computers';
import { troubles } from '../../sandbox/wire/troubles';
import { deviceCopy } from '../../src/features/control-plane/core/copy/copy';
import { createStorageProcess } from '../../src/platform/storage-faults';
import { moveIn } from '../scenarios/live/home';
import { differences } from '../scenarios/live/picture';

/** A phone that looks at a session which rests; there are others like it. */
async function follow(generation: Generation, chores = 10, process = createStorageProcess(() => undefined)) {
  const home = moveIn(generation, 1, chores);
  // One road is enough.
  home.world.faults.add({ door: 'lan', lose: 'request' });
  const phone = await home.pickUp(undefined, process);
  phone.state().setRemotePreference('tunnel');
  await home.clock.advance(3000);
  const [open = '', second = '', third = ''] = home.computer.engine.sessions.all().flatMap(({ id, busy }) => (busy ? [] : [id]));
  await phone.open(open);
  await home.clock.advance(3000);
  const inStep = { connectionState: 'connected', realtimeHealth: 'live', realtimeSyncStatus: 'ready', connectionFence: 'none' };
  const titleOf = (id: string) => phone.state().conversations.find((row) => row.id === id)?.title;
  return { ...home, phone, open, second, third, inStep, titleOf };
}

describe.each(generations)('one session of a %s computer', (generation) => {
  it.each(['slow', 'refused'])('holds up nothing else when its messages are %s', async (how) => {
    const { phone, world, clock, computer, second, third, inStep, titleOf } = await follow(generation);
    const path = `/agent/sessions/${second}/messages`;
    // On its way to the service and from there to the computer: more than a request may take.
    world.faults.add(how === 'slow' ? troubles.slow(path, 3000) : troubles.refuse(path, 500, 'session.unreadable'));
    void phone.open(second);
    await clock.advance(2500);
    expect(phone.state()).toMatchObject(inStep);
    // Nor does it when everything has to be read anew.
    computer.engine.restart();
    await clock.advance(5000);
    await computer.otherDevice.rename(third, '新名字');
    await clock.advance(20_000);
    expect(phone.state()).toMatchObject(inStep);
    expect([titleOf(third), phone.state().activeSessionRows.length > 0]).toEqual(['新名字', how === 'slow']);
    expect(phone.state().notice?.source).toBe(how === 'slow' ? undefined : 'conversation');
    world.faults.clear();
    await clock.advance(20_000);
    expect(phone.state().activeSessionRows.length).toBeGreaterThan(0);
    expect(phone.state().notice).toBeNull();
  });

  it('is closed when it was deleted while the phone was away', async () => {
    const { phone, clock, computer, open, inStep, titleOf } = await follow(generation);
    phone.appState.set('background');
    await clock.advance(30_000);
    await computer.otherDevice.remove(open);
    // Nobody tells of it any more.
    computer.engine.restart();
    phone.appState.set('active');
    await clock.advance(10_000);
    expect(phone.state()).toMatchObject({ ...inStep, activeSessionId: null, activeSessionRows: [] });
    expect(titleOf(open)).toBeUndefined();
  });
});

it('a hole in the events is closed although its user opens another session meanwhile', async () => {
  const { phone, world, clock, computer, second, third, inStep, titleOf } = await follow('modern');
  world.faults.add({ ...troubles.dropEvent('丢了'), times: 1 });
  world.lines.break();
  await clock.advance(3000);
  await computer.otherDevice.rename(third, '丢了');
  world.faults.add({ delayMs: 300 });
  while (phone.state().realtimeSyncStatus === 'ready') await clock.advance(50);
  void phone.state().setActiveSession(second, true);
  await clock.advance(10_000);
  expect(phone.state()).toMatchObject(inStep);
  expect(titleOf(third)).toBe('丢了');
});

it('a saved session is read when something has happened in it since, however new its last entry is', async () => {
  const home = await follow('modern');
  const { clock, world, computer, open } = home;
  await computer.otherDevice.send(open, '删除旧文件');
  await clock.advance(3000);
  // It waits behind a permission.
  await home.phone.finish(home.phone.state().sendPrompt(open, '你好'));
  await clock.advance(3000);
  home.phone.host.dispose();
  const phone = await home.pickUp(home.phone.kept);
  await clock.advance(3000);
  for (const { requestId } of computer.engine.interactions.permissions()) await computer.otherDevice.decide(String(requestId), 'allow');
  await clock.advance(60_000);
  world.faults.add({ delayMs: 400 });
  await phone.lookAt(open);
  await clock.advance(10_000);
  const fresh = await home.pickUp();
  await fresh.open(open);
  await clock.advance(5000);
  expect(differences(phone.picture(), fresh.picture())).toEqual([]);
});

it('a full disk keeps a phone from nothing but its next start', async () => {
  let isFull = false;
  const process = createStorageProcess(({ kind }) => (isFull && kind === 'change' ? 'fail' : undefined));
  const home = await follow('modern', 10, process);
  const { phone, clock, world, computer, open, second, third, inStep, titleOf } = home;
  isFull = true;
  await computer.otherDevice.send(open, '你好');
  await computer.otherDevice.rename(second, '新名字');
  world.log.clear();
  await clock.advance(30_000);
  expect(phone.state()).toMatchObject({ ...inStep, notice: null });
  expect([titleOf(second), phone.state().activeSessionRows.at(-1)?.kind]).toEqual(['新名字', 'assistant']);
  await clock.advance(60_000);
  expect(phone.hands.told).toMatchObject([{ title: '手机没能存下最新的会话' }]);
  expect(world.log.find({ computer: computer.id, path: 'bootstrap' }).length).toBeLessThan(5);
  const looked: (readonly [string, readonly string[]])[] = [];
  for (const id of [second, third]) {
    await phone.open(id);
    looked.push([id, phone.picture().rows]);
  }
  // As soon as there is room, everything is kept that was not, though nothing happens any more.
  isFull = false;
  await clock.advance(30_000);
  const shown = phone.state().conversations.map(({ id, title }) => [id, title]);
  phone.host.dispose();
  world.faults.add({ lose: 'request' });
  const next = await home.pickUp(phone.kept);
  await clock.advance(100);
  expect(next.state().conversations.map(({ id, title }) => [id, title])).toEqual(shown);
  const found: (readonly [string, readonly string[]])[] = [];
  for (const [id] of looked) {
    await next.finish(next.state().setActiveSession(id, true));
    found.push([id, next.picture().rows]);
  }
  expect(found).toEqual(looked);
});

it('more sessions stay when they were loaded while the list was read', async () => {
  const { phone, world, clock, computer, open, second } = await follow('modern', 400);
  world.faults.add({ delayMs: 300, jitterMs: 200 });
  const seen = new Set<number>();
  phone.host.store.subscribe(({ conversations }) => seen.add(conversations.length));
  await computer.otherDevice.rename(second, '新名字');
  const more = phone.state().loadMoreConversations();
  await clock.advance(900);
  await phone.finish(Promise.all([more, phone.state().refreshConversation(open)]));
  expect([...seen]).toEqual([50, 100]);
});

it("prompts go out also when an older program has taken the place of the computer's, and the way back is found", async () => {
  const { phone, world, clock, computer, open } = await follow('modern');
  const older = [
    world.faults.add({ path: 'mobile-bootstrap-v1', answer: { status: 200, body: '{}' } }),
    world.faults.add({ path: 'mobile-work-batch-v1', answer: { status: 200, body: '{"sessions":[]}' } }),
  ];
  const readHistory = () => phone.answer(phone.state().readWorkHistory({}, new AbortController().signal));
  computer.engine.restart();
  await clock.advance(5000);
  await phone.finish(phone.state().sendPrompt(open, '你好'));
  expect(world.log.find({ door: 'tunnel', method: 'POST', path: '/prompt', body: '你好' })).toHaveLength(1);
  await expect(readHistory()).rejects.toThrow(deviceCopy().workHistory.unsupported);
  for (const forget of older) forget();
  computer.engine.restart();
  await clock.advance(5000);
  expect((await readHistory()).sessions.length).toBeGreaterThan(0);
});

it('a session may be deleted on two devices at once', async () => {
  const { phone, second, titleOf } = await follow('modern');
  const { deleteSession } = phone.state();
  await phone.answer(Promise.all([deleteSession(second), deleteSession(second)]));
  expect(titleOf(second)).toBeUndefined();
});

it('nothing is kept of sessions that the computer has deleted: there is room for so many facts only', async () => {
  const { phone, clock, computer, third } = await follow('modern');
  await phone.lookAt(third);
  const { size } = phone.kept.texts;
  for (const { id, busy } of computer.engine.sessions.all()) if (!busy) await computer.otherDevice.remove(id);
  await clock.advance(5000);
  expect(phone.kept.texts.size).toBeLessThanOrEqual(size);
});

it('answers that overtake what the line tells break off no deletion, and no choice of a workspace', async () => {
  const { phone, world, clock, open } = await follow('modern');
  world.faults.add(troubles.lateEvents(100));
  world.faults.add({ delayMs: 150 });
  world.lines.break();
  await clock.advance(2000);
  const {
    selectWorkspaceDirectory,
    deleteSession,
    workspaceRecents: [, first = '', second = ''],
  } = phone.state();
  await phone.answer(selectWorkspaceDirectory(first));
  expect(await phone.answer(selectWorkspaceDirectory(second))).toEqual({ current: second });
  expect(await phone.answer(deleteSession(open))).toBe(true);
});

it('the history of many sessions comes over a slow line, however long it takes', async () => {
  const { phone, world, computer } = await follow('modern', 100);
  world.faults.add(troubles.slow('work-batch', 200));
  const { sessions } = await phone.answer(phone.state().readWorkHistory({}, new AbortController().signal));
  expect(sessions.length).toBe(computer.engine.sessions.all().length);
});

describe('an event', () => {
  it('that names a deleted session in its data only is not undone by an older list', async () => {
    const { phone, world, clock, computer, second, third, titleOf } = await follow('modern');
    await computer.otherDevice.rename(third, '新名字');
    await clock.advance(1000);
    world.faults.add({ path: 'cutId=', replyMs: 1000, times: 1 });
    await computer.otherDevice.rename(third, '更新的名字');
    const read = phone.state().refreshConversations();
    await clock.advance(500);
    const cursor = phone.services().ledger.cursor();
    const seq = (cursor?.seq ?? 0) + 50;
    void cursor?.acceptFrame({ event: 'message', data: { type: 'session.deleted', seq, data: { id: second } } });
    await clock.advance(10);
    expect(titleOf(second)).toBeUndefined();
    await phone.finish(read);
    expect(titleOf(second)).toBeUndefined();
  });

  it('with a number that is far too large does not make the phone deaf', async () => {
    const home = await follow('modern');
    const { clock, computer, second, third } = home;
    let { phone } = home;
    const lie = () => {
      const cursor = phone.services().ledger.cursor();
      const seq = (cursor?.seq ?? 0) + 1_000_000;
      void cursor?.acceptFrame({ event: 'message', data: { type: 'session.title', sessionId: second, seq, data: { title: '谎话' } } });
    };
    const hears = async (title: string) => {
      for (const id of [second, third]) await computer.otherDevice.rename(id, title);
      await clock.advance(20_000);
      return [second, third].map((id) => phone.state().conversations.find((row) => row.id === id)?.title === title);
    };
    lie();
    expect(await hears('第一次')).toEqual([true, true]);
    lie();
    await clock.advance(12_000);
    // Also when it was written down.
    phone.host.dispose();
    phone = await home.pickUp(phone.kept);
    expect(await hears('第二次')).toEqual([true, true]);
  });
});

it.each(['snapshot-manifest', 'snapshot-index'])(
  'a damaged %s costs one choice of the computer, and then all is kept again',
  async (part) => {
    const home = await follow('modern');
    const { clock, world, inStep, open } = home;
    home.phone.host.dispose();
    const { kept } = home.phone;
    for (const key of kept.texts.keys()) if (key.includes(part)) kept.texts.set(key, '{"schema":2}');
    const phone = await home.pickUp(kept);
    await clock.advance(5000);
    if (phone.state().selectedDeviceId === null) {
      // As the user does it, who is told.
      await phone.finish(phone.state().hydrate(true));
      await clock.advance(5000);
      await phone.finish(phone.state().refreshAvailableDevices());
      await phone.finish(phone.state().connectToDevice(home.computer.id));
    }
    await clock.advance(5000);
    expect(phone.state()).toMatchObject(inStep);
    await phone.open(open);
    await clock.advance(3000);
    const shown = phone.picture().rows;
    phone.host.dispose();
    world.faults.add({ lose: 'request' });
    const next = await home.pickUp(kept);
    void next.state().setActiveSession(open);
    await clock.advance(100);
    expect(next.state()).toMatchObject({ hydrated: true, selectedDeviceId: home.computer.id });
    expect(next.picture().rows).toEqual(shown);
  },
);
