import { expect, it } from 'vitest';
import { fieldsOf } from '../../lib/json';
import { troubles } from '../../sandbox/wire/troubles';
import { applyHistoryPage } from '../../src/features/control-plane/sessions/model/projection/history-page';
import { createLiveProjection } from '../../src/features/control-plane/sessions/model/projection/session-projection';
import { projectChatRows } from '../../src/features/control-plane/sessions/model/rows/project-chat-rows';
import { EMPTY_ROW_CACHE } from '../../src/features/control-plane/sessions/model/rows/row-cache';
import { connectedPhone, startPhone } from '../whole-phone';

it.each([
  ['a new', 'opened', '13800138001', 'pc-studio'],
  ['a new', 'opened from the history', '13800138001', 'pc-studio'],
  ['a middle-aged', 'opened', '13800138002', 'pc-nordlicht'],
  ['a middle-aged', 'open when its user chose a workspace', '13800138002', 'pc-nordlicht'],
  ['an old', 'opened', '13800138001', 'pc-attic'],
])('an answer of %s computer grows in a session that was %s, and ends as a fresh reading shows it', async (_, how, user, computerId) => {
  const { clock, world, phone, computer, resting, open } = await connectedPhone({ user, computer: computerId });
  const [id = '', other = ''] = resting;
  await open(id);
  if (how === 'opened from the history') {
    await open(other);
    await phone.finish(phone.state().setActiveSession(id, true));
  }
  if (how === 'open when its user chose a workspace') {
    // While the line is opened anew.
    world.faults.add({ ...troubles.slowEvents(1000), times: 1 });
    world.lines.break();
    await clock.advance(500);
    await phone.finish(phone.state().selectWorkspaceDirectory('/Users/mara'));
    await clock.advance(2000);
  }
  expect(phone.state().realtimeHealth).toBe('live');

  const lengths = new Set<number>();
  phone.host.store.subscribe(({ activeSessionRows: rows }) => {
    const last = rows.at(-1);
    if (last?.kind === 'assistant' && last.streaming) lengths.add(last.text.length);
  });
  for (const text of ['详细说说', '分头去查，一起做', '写一个表格']) {
    await computer.otherDevice.send(id, text);
    await clock.advance(30_000);
  }
  expect(lengths.size).toBeGreaterThan(5);
  const page = await phone.finish(phone.services().computer.read((calls) => calls.loadMessages(id)));
  const reading = page?.status === 'fulfilled' ? fieldsOf(page.value) : {};
  const fresh = applyHistoryPage(createLiveProjection(), reading, clock.wall());
  expect(phone.state().activeSessionRows).toEqual(projectChatRows(fresh, EMPTY_ROW_CACHE).rows);
});

it('an answer goes on growing for whoever opens its session from the history', async () => {
  const { clock, phone, computer, resting, open } = await connectedPhone();
  const [id = '', other = ''] = resting;
  await open(id);
  await open(other);
  await computer.otherDevice.send(id, '详细说说');
  await clock.advance(2000);
  await phone.finish(phone.state().setActiveSession(id, true));
  const lengths: number[] = [];
  for (let second = 0; second < 4; second++) {
    await clock.advance(1000);
    const last = phone.state().activeSessionRows.at(-1);
    lengths.push(last?.kind === 'assistant' ? last.text.length : 0);
  }
  expect(new Set(lengths).size).toBe(4);
});

it.each([0, 300])(
  'an old computer’s answer is told right to whoever opens its session meanwhile, with %i ms on the way',
  async (delayMs) => {
    const { clock, world, phone, computer } = await connectedPhone({ computer: 'pc-attic' });
    const id = String(fieldsOf(await computer.otherDevice.create('新的'))['id']);
    await computer.otherDevice.send(id, '详细说说');
    await clock.advance(1500);
    world.faults.add({ delayMs });
    await phone.finish(phone.state().setActiveSession(id));
    void phone.state().refreshConversation(id);
    for (let look = 0; look < 20; look++) {
      await clock.advance(150);
      const shown = phone.state().activeSessionRows.findLast((row) => row.kind === 'assistant')?.text ?? '';
      const said = computer.engine.sessions.get(id)?.items.at(-1)?.message.parts[0]?.text;
      expect(said?.slice(0, shown.length)).toBe(shown);
    }
  },
);

it('an answer that was left half said is whole for whoever comes back to it from the history', async () => {
  const { clock, phone, computer, resting, open } = await connectedPhone();
  const [id = '', other = ''] = resting;
  await open(id);
  await computer.otherDevice.send(id, '你好');
  await clock.advance(1000);
  await open(other);
  await clock.advance(10_000);
  await phone.finish(phone.state().setActiveSession(id, true));
  await clock.advance(1000);
  expect(phone.state().activeSessionRows.at(-1)).toMatchObject({ kind: 'assistant', text: expect.stringContaining('「你好」完成了') });
});

it('a session waits no more for what was decided while its line was broken', async () => {
  const { clock, world, phone, computer, resting, open } = await connectedPhone();
  const [id = ''] = resting;
  await open(id);
  await computer.otherDevice.send(id, '每一种问题');
  await clock.advance(2000);
  expect(phone.state().activeTailStatus?.label).toBe('等待权限');
  // While the messages are on their way, late events come and then newer ones.
  world.faults.add({ ...troubles.slowEvents(400), times: 1 });
  world.faults.add(troubles.slow('mobile-window', 1500, 1));
  world.lines.break();
  const { interactions } = computer.engine;
  const decide = async () => {
    for (const { requestId } of interactions.permissions()) await computer.otherDevice.decide(String(requestId), 'allow');
  };
  await decide();
  void phone.state().refreshConversation(id);
  for (let second = 0; second < 5; second++) {
    await clock.advance(2000);
    await decide();
  }
  expect(phone.state().activeTailStatus?.label).toBe('等待回答');
});

it('what the line has told while an old computer was asked counts more than the answer', async () => {
  const { clock, world, phone, computer, resting } = await connectedPhone({ computer: 'pc-attic', chores: 4 });
  const [id = '', renamed = '', removed = ''] = resting;
  await computer.otherDevice.send(id, '删除旧文件');
  await clock.advance(2000);
  const [asked] = computer.engine.interactions.permissions();
  world.faults.add({ method: 'GET', replyMs: 2000, times: 5 });
  void phone.state().refreshConversations();
  await clock.advance(100);
  await computer.otherDevice.decide(String(asked?.['requestId']), 'allow');
  await computer.otherDevice.rename(renamed, '新名字');
  await computer.otherDevice.remove(removed);
  await computer.otherDevice.create('新的会话');
  await clock.advance(10_000);
  const { conversations, pendingPermissionsByConversation } = phone.state();
  expect([conversations.find((row) => row.id === id)?.status, pendingPermissionsByConversation[id]]).toEqual(['idle', []]);
  const names = (rows: readonly { readonly id: string; readonly title: string }[]) => rows.map((row) => `${row.id} ${row.title}`).sort();
  expect(names(conversations)).toEqual(names(computer.engine.sessions.all()));
});

it('a prompt stands below what was said before it, also on a phone whose clock is behind', async () => {
  const { clock, world, kept, resting, open } = await connectedPhone({ computer: 'pc-attic' });
  const [id = ''] = resting;
  await open(id);
  await clock.advance(3000);
  const phone = startPhone(world, { ...clock, wall: () => clock.wall() - 36_000_000 }, kept);
  await clock.advance(3000);
  void phone.state().setActiveSession(id);
  await phone.finish(phone.state().refreshConversation(id));
  const { length } = phone.state().activeSessionRows;
  world.faults.add({ method: 'POST', delayMs: 1000 });
  void phone.state().sendPrompt(id, '你好');
  await clock.advance(500);
  expect(JSON.stringify(phone.state().activeSessionRows[length])).toContain('你好');
});

it('a long session that was kept shows its newest messages first, and nobody who sees only these has older ones read', async () => {
  const { clock, world, phone, kept, computer, open } = await connectedPhone();
  const id = computer.engine.sessions.all().find(({ items }) => items.length > 100)?.id ?? '';
  await open(id);
  for (let sent = 0; sent < 2; sent++) {
    await computer.otherDevice.send(id, '长'.repeat(3000));
    await clock.advance(30_000);
  }
  const all = phone.state().activeSessionRows;
  const later = startPhone(world, clock, kept);
  await clock.advance(5000);
  world.faults.add({ delayMs: 1000 });
  const lengths = new Set<number>();
  later.host.store.subscribe(({ activeSessionRows: { length } }) => {
    if (length > 0) lengths.add(length);
  });
  void later.state().setActiveSession(id, true);
  await clock.advance(20);
  void later.state().loadOlderMessages(id);
  await clock.advance(100);
  expect([[...lengths], later.state().loadingOlderBySession]).toEqual([[expect.any(Number), all.length], {}]);
  expect(later.state().activeSessionRows).toEqual(all);
});
