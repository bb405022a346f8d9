import { expect, it } from 'vitest';
import { generations } from '../../sandbox/cloud/computers';
import type { ChatRow } from '../../src/features/control-plane/sessions/model/rows/chat-row';
import { moveIn } from '../scenarios/live/home';

const said = (rows: readonly ChatRow[]) =>
  rows.flatMap((row) => (row.kind === 'user' ? row.parts.map((part) => (part.type === 'text' ? part.text : '')).join('') : []));

it.each(generations)(
  'the phone holds the newest pages of a long session of a %s computer, and leads back to its beginning',
  async (generation) => {
    const home = moveIn(generation);
    const { clock, computer, world } = home;
    const { sessions } = computer.engine;
    let phone = await home.pickUp();
    const id = sessions.all().find(({ busy }) => !busy)?.id ?? '';
    const prompts = () =>
      (sessions.get(id)?.items ?? []).flatMap(({ message: { role, parts } }) =>
        role === 'user' ? parts.map(({ text = '' }) => text).join('') : [],
      );
    /** The computer adds a line to every answer. */
    const noticeOf = (prompt: string) => `${prompt}有了回答`;
    const work = async (count: number) => {
      for (let at = 0; at < count; at++) {
        const prompt = `第 ${prompts().length} 个问题`;
        await phone.finish(phone.state().sendPrompt(id, prompt));
        await clock.advance(9000);
        const notice = { content: noticeOf(prompt) };
        sessions.pen(id).mark('notices', { id: `n${prompts().length}`, ...notice }, { type: 'notice.message', data: notice });
        await clock.advance(1000);
      }
    };
    /** Nothing is missing between the oldest prompt that shows and the newest; answers how many show. */
    const isWhole = () => {
      const rows = phone.state().activeSessionRows;
      const shown = said(rows);
      expect(shown).toEqual(prompts().slice(-shown.length));
      const notices = rows.flatMap((row) => (row.kind === 'notice' ? row.text : []));
      const own = (texts: readonly string[]) => texts.filter((prompt) => prompt.startsWith('第 ')).map(noticeOf);
      // A page may begin in the middle of an answer.
      expect(notices.length).toBeGreaterThanOrEqual(own(shown).length);
      expect(notices).toEqual(own(prompts()).slice(-notices.length));
      return shown.length;
    };
    const readBack = async (pages = Infinity) => {
      for (let at = 0; at < pages && (await phone.answer(phone.state().loadOlderMessages(id))); at++);
      await clock.advance(3000);
    };

    /** How many lines are shown as added. Of an old computer those of the pages that are there. */
    const added = () => (generation === 'old' ? NaN : phone.state().activeSessionExtras.changes.additions);
    await phone.open(id);
    const before = added();
    await work(25);
    expect(isWhole()).toBeLessThan(20);
    // What was changed in files is counted all the same.
    expect(added()).toBe(before + 25 * 12);
    await readBack(1);
    await work(1);
    isWhole();
    await readBack();
    expect(isWhole()).toBe(prompts().length);
    const all = added();
    await work(1);
    expect(isWhole()).toBeLessThan(20);
    expect(added()).toBe(all + 12);

    phone.appState.set('background');
    await clock.advance(2000);
    phone.host.dispose();
    const heal = world.faults.add({ lose: 'request' });
    phone = await home.pickUp(phone.kept);
    await clock.advance(100);
    await phone.lookAt(id);
    expect(isWhole()).toBeGreaterThan(5);
    expect(isWhole()).toBeLessThan(20);
    expect(added()).toBe(all + 12);
    heal();
    world.lines.break();
    await clock.advance(20_000);
    await readBack();
    expect(isWhole()).toBe(prompts().length);
    phone.host.dispose();
  },
);

it('what is kept does not grow with what is said at the computer, in the open session or in another', async () => {
  const { computer, clock, pickUp } = moveIn('modern');
  const { sessions } = computer.engine;
  const phone = await pickUp();
  const [open = '', other = ''] = sessions.all().flatMap(({ busy, id }) => (busy ? [] : [id]));
  await phone.open(open);
  /** Without what it keeps in the computer's own words. */
  const kept = () =>
    [...phone.kept.texts.values()].reduce((sum, text) => sum + (text.includes('"domain":"sync-window"') ? 0 : text.length), 0);
  const mostWhile = async (prompts: number) => {
    let most = 0;
    for (let at = 0; at < prompts; at++) {
      for (const id of [open, other]) await computer.otherDevice.send(id, '链接');
      do await clock.advance(2000);
      while ([open, other].some((id) => sessions.get(id)?.busy));
      most = Math.max(most, kept());
    }
    return most;
  };
  const before = await mostWhile(120);
  expect(await mostWhile(120)).toBeLessThan(1.1 * before);
  phone.host.dispose();
});

it('a session with texts too long to be kept is there at the next start, and whole again with the computer', async () => {
  const { clock, computer, world, pickUp } = moveIn('modern');
  const { sessions } = computer.engine;
  const id = sessions.all().find(({ busy }) => !busy)?.id ?? '';
  const pen = sessions.pen(id);
  const long = '很长'.repeat(200_000);
  for (let at = 0; at < 15; at++)
    pen.addMessage({ id: `m${at}`, sessionId: id, role: 'user', createdAt: clock.wall(), parts: [{ id: 'p', kind: 'text', text: long }] });
  const whole = (rows: readonly ChatRow[]) => said(rows).filter((text) => text === long).length;
  const phone = await pickUp();
  await phone.open(id);
  await clock.advance(3000);
  const { length } = phone.state().activeSessionRows;
  phone.host.dispose();

  const heal = world.faults.add({ lose: 'request' });
  const next = await pickUp(phone.kept);
  await clock.advance(100);
  await next.finish(next.state().setActiveSession(id, true));
  expect(next.state().activeSessionRows).toHaveLength(length);
  heal();
  world.lines.break();
  await clock.advance(20_000);
  expect(whole(next.state().activeSessionRows)).toBe(15);
  next.host.dispose();
});

it.each(generations)('the next start shows the newest of many sessions of a %s computer, and leads to all others', async (generation) => {
  const home = moveIn(generation, 1, 300);
  const { clock, world, computer } = home;
  const loadAll = async () => {
    while (phone.state().hasMoreConversations) await phone.answer(phone.state().loadMoreConversations());
  };
  const ids = () => phone.state().conversations.map(({ id }) => id);
  let phone = await home.pickUp();
  await clock.advance(3000);
  await loadAll();
  const all = ids();
  expect(all).toHaveLength(computer.engine.sessions.all().length);
  await phone.open(all.at(-1) ?? null);
  await clock.advance(3000);

  phone.host.dispose();
  const heal = world.faults.add({ lose: 'request' });
  phone = await home.pickUp(phone.kept);
  await clock.advance(100);
  expect(ids()).toEqual([...all.slice(0, 200), all.at(-1)]);
  heal();
  world.lines.break();
  await clock.advance(20_000);
  await loadAll();
  expect(ids()).toEqual(all);
});
