import { describe, expect, it } from 'vitest';
import { troubles } from '../../sandbox/wire/troubles';
import { moveIn, type Home, type LivePhone } from '../scenarios/live/home';

/** What the computer was asked since the last look; the phone's own counting of its time left out. */
function asked({ world, computer }: Home): readonly string[] {
  const paths = world.log.find({ computer: computer.id, method: 'GET' }).map(({ path }) => new URL(path, 'http://pc'));
  world.log.clear();
  return paths.flatMap(({ pathname, searchParams }) =>
    pathname === '/agent/health'
      ? []
      : [searchParams.get('profile') ?? pathname].map((name) => name.replace('mobile-', '').replace('-v1', '')),
  );
}

const firstIdle = ({ computer }: Home, at = 0) => computer.engine.sessions.all().filter(({ busy }) => !busy)[at]?.id ?? '';

async function follow(chores = 10): Promise<Home & { readonly phone: LivePhone }> {
  const home = moveIn('modern', 1, chores);
  // One road is enough, and each is asked for the table of contents.
  home.world.faults.add({ door: 'lan', lose: 'request' });
  const phone = await home.pickUp();
  await home.clock.advance(1000);
  return { ...home, phone };
}

describe('a phone in step with a modern computer', () => {
  it('asks for the table of contents, the line, the list and the open session, and then only for what has changed', async () => {
    const home = await follow();
    const { phone, computer } = home;
    expect(asked(home)).toEqual(['bootstrap', 'sync', 'list']);
    await phone.open(firstIdle(home));
    expect(asked(home)).toEqual(['bootstrap', 'sync', 'window']);
    // Whoever looks for the first time sees nothing that was kept.
    for (const expected of [['bootstrap', 'list'], ['bootstrap']]) {
      await phone.finish(phone.state().refreshConversations());
      expect(asked(home)).toEqual(expected);
    }
    await computer.otherDevice.rename(firstIdle(home, 1), '新名字');
    await phone.finish(phone.state().refreshConversations());
    expect(asked(home)).toEqual(['bootstrap', 'list']);
  });

  it('keeps all rows that it has loaded when the computer starts its list over', async () => {
    const home = await follow(400);
    const { phone, computer, clock } = home;
    while (phone.state().conversations.length < 300) await phone.finish(phone.state().loadMoreConversations());
    const ids = () => phone.state().conversations.map(({ id }) => id);
    const before = ids();
    asked(home);
    computer.engine.restart();
    await clock.advance(5000);
    // 128 are named with the first page, the others in two reads of their own.
    expect(asked(home)).toEqual(['sync', 'bootstrap', 'list', 'list', 'list']);
    expect(ids()).toEqual(before);
    // Whoever wants more gets more, and keeps what was there.
    await phone.finish(phone.state().loadMoreConversations());
    expect(ids().slice(0, before.length)).toEqual(before);
    expect(ids().length).toBeGreaterThan(before.length);

    // Also after the next start there are more.
    await computer.otherDevice.rename(firstIdle(home, 1), '新名字');
    await phone.finish(phone.state().refreshConversations());
    phone.host.dispose();
    const later = await home.pickUp(phone.kept);
    await clock.advance(1000);
    expect(later.state()).toMatchObject({ hasMoreConversations: true, realtimeSyncStatus: 'ready' });
  });

  it('reads again with a new cut when the old one is forgotten, and tries again when that fails, too', async () => {
    const home = await follow();
    const { phone, world, clock, computer } = home;
    for (const times of [1, 2]) {
      await computer.otherDevice.rename(firstIdle(home, 1), `第 ${times} 次`);
      world.faults.add(troubles.staleCut(times));
      const outcome = await phone.finish(phone.state().refreshConversations());
      expect(outcome).toEqual({ status: 'fulfilled', value: times === 1 });
    }
    await clock.advance(5000);
    expect(phone.state()).toMatchObject({ connectionState: 'connected', realtimeSyncStatus: 'ready' });
  });

  it('shows without any network what it has shown last', async () => {
    const home = await follow();
    const { phone, world, clock, computer } = home;
    const id = firstIdle(home);
    await phone.open(id);
    await computer.otherDevice.send(id, '你好');
    await clock.advance(30_000);
    // What goes on in a session, and what it asks, nobody knows then.
    const { around, ...before } = phone.picture();
    const known = around.flatMap((line) => (line.includes(' asks ') ? [] : line.replace(/ running$/, ' idle')));
    phone.host.dispose();
    world.faults.add({ lose: 'request' });
    world.lines.break();
    const later = await home.pickUp(phone.kept);
    void later.state().setActiveSession(id);
    await clock.advance(100);
    expect(later.picture()).toEqual({ ...before, around: known });
  });

  it('shows no gap after it was away for long, and leads back to the first message', async () => {
    const home = await follow();
    const { phone, computer, clock } = home;
    const sessionId = firstIdle(home);
    const pen = computer.engine.sessions.pen(sessionId);
    let said = 0;
    const talk = (count: number) => {
      for (let last = said + count; said < last; said++)
        pen.addMessage({
          id: `${said}`,
          sessionId,
          role: 'user',
          createdAt: clock.wall(),
          parts: [{ id: 'p', kind: 'text', text: `${said}` }],
        });
    };
    const shown = () => phone.state().activeSessionRows.flatMap(({ id }) => (/^u_\d+$/.test(id) ? [Number(id.slice(2))] : []));
    const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, at) => from + at);

    talk(150);
    await phone.open(sessionId);
    await phone.finish(phone.state().loadOlderMessages(sessionId));
    expect(shown()).toEqual(numbers(50, 150));
    phone.networkInfo.set({ type: 'none', connected: false });
    await clock.advance(5000);
    talk(250);
    // The messages are read before the events come.
    home.world.faults.add({ ...troubles.slowEvents(3000), times: 1 });
    phone.networkInfo.set({ type: 'wifi', connected: true });
    await clock.advance(5000);
    expect(shown()).toEqual(numbers(350, 400));
    while ((await phone.finish(phone.state().loadOlderMessages(sessionId)))?.status === 'fulfilled' && shown()[0] !== 0);
    expect(shown()).toEqual(numbers(0, 400));
    pen.finishMessage('10', { parts: [{ id: 'p', kind: 'text', text: '改了' }] });
    await clock.advance(1000);
    expect(phone.state().activeSessionRows).toContainEqual({ kind: 'user', id: 'u_10', parts: [{ type: 'text', text: '改了' }] });
  });

  it('keeps the others when one session is too large to be kept', async () => {
    const home = await follow();
    const { phone, world, clock, computer } = home;
    const [small, huge] = [firstIdle(home), firstIdle(home, 1)];
    // The road on which the sandbox cuts 20 MB into pieces least.
    phone.state().setRemotePreference('tunnel');
    await clock.advance(5000);
    await phone.open(small);
    const message = { id: 'huge', sessionId: huge, role: 'assistant', createdAt: clock.wall() } as const;
    computer.engine.sessions.pen(huge).addMessage({ ...message, parts: [{ id: 'p', kind: 'text', text: 'x'.repeat(20_000_000) }] });
    await phone.open(huge);
    expect(phone.state()).toMatchObject({ realtimeSyncStatus: 'ready' });
    await computer.otherDevice.rename(small, '新名字');
    await clock.advance(3000);
    phone.host.dispose();
    world.faults.add({ lose: 'request' });
    const later = await home.pickUp(phone.kept);
    await clock.advance(100);
    expect(later.state().conversations.find(({ id }) => id === small)?.title).toBe('新名字');
    void later.state().setActiveSession(small);
    await clock.advance(100);
    expect(later.state().activeSessionRows.length).toBeGreaterThan(0);
  }, 120_000);
});
