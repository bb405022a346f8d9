import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../lib/random';
import { createWorld } from '../../../../sandbox/world';
import { pickUpDirectPhone } from '../../../../tests/contracts/direct-phone';
import { createProbeLan } from './probe-lan';

async function begin() {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  const phone = await pickUpDirectPhone({ world, clock });
  const { tickets, access } = phone;
  /** How often the computer was asked through the cloud. */
  const asked = () => world.log.find({ path: '/auth/lan/ticket', door: 'tunnel' }).length;
  return { clock, world, phone, tickets, access, asked };
}

it('asks once for all who wait, and uses a ticket again until its last minute', async () => {
  const { clock, phone, tickets, access, asked } = await begin();
  const [first, second] = await Promise.all([tickets.fetchLanTicket(access), tickets.fetchLanTicket(access)]);
  expect([first?.ticket, asked(), phone.saved.lan?.ticket]).toEqual([second?.ticket, 1, first?.ticket]);
  await clock.advance(86_339_000);
  expect([(await tickets.fetchLanTicket(access))?.ticket, asked()]).toEqual([first?.ticket, 1]);
  await clock.advance(1000);
  expect([(await tickets.fetchLanTicket(access))?.ticket === first?.ticket, asked()]).toEqual([false, 2]);
});

it('takes up the saved ticket of the same account, phone and computer', async () => {
  const { clock, phone, tickets, access, asked, world } = await begin();
  await tickets.fetchLanTicket(access);
  const next = await pickUpDirectPhone({ world, clock });
  next.saved.lan = phone.saved.lan;
  // The start reads it while the first connection asks already.
  void next.tickets.primeLanSession();
  expect([(await next.tickets.fetchLanTicket(next.access))?.ticket, asked()]).toEqual([phone.saved.lan?.ticket, 1]);
  await next.tickets.fetchLanTicket({ ...next.access, accountId: 'somebody else' });
  expect(asked()).toBe(2);
});

it('lets each who waits leave by its own limit, and gives the request up with the last', async () => {
  const { clock, world, phone, tickets, access, asked } = await begin();
  world.faults.add({ path: '/auth/lan/ticket', door: 'server', delayMs: 1000, times: 2 });
  const [early, late] = [new AbortController(), new AbortController()];
  const waits = [tickets.fetchLanTicket(access, early.signal), tickets.fetchLanTicket(access, late.signal)];
  await clock.advance(500);
  early.abort();
  await clock.advance(600);
  expect((await Promise.all(waits)).map((ticket) => ticket !== null)).toEqual([false, true]);
  tickets.detachLanTicket()();
  const alone = new AbortController();
  const given = tickets.fetchLanTicket(access, alone.signal);
  await clock.advance(500);
  alone.abort();
  await clock.advance(2000);
  expect([await given, phone.saved.lan, asked(), phone.lines, clock.pending()]).toEqual([null, null, 1, [], 0]);
});

it('forgets everything at once, also what is on its way', async () => {
  const { clock, world, phone, tickets, access, asked } = await begin();
  const old = await tickets.fetchLanTicket(access);
  world.faults.add({ path: '/auth/lan/ticket', door: 'server', delayMs: 100, times: 1 });
  const other = tickets.fetchLanTicket({ ...access, accountId: 'somebody else' });
  await clock.advance(10);
  const release = tickets.detachLanTicket();
  release();
  release();
  await clock.advance(1000);
  expect([await other, phone.saved.lan]).toEqual([null, null]);
  expect([(await tickets.fetchLanTicket(access))?.ticket === old?.ticket, asked()]).toEqual([false, 2]);
});

it('renews a ticket at the computer itself, and says why the cloud gave none', async () => {
  const { clock, world, phone, tickets, access } = await begin();
  const { home, engine } = world.computer('pc-studio');
  const lanOrigin = home.origin;
  const { ticket = '' } = (await tickets.fetchLanTicket(access)) ?? {};
  const renewed = await tickets.renew(phone.cloud.boundedFetch, lanOrigin, ticket);
  expect(phone.saved.lan).toMatchObject({ ...renewed, expiresAtMs: clock.wall() + 82_800_000 });
  expect(await tickets.renew(phone.cloud.boundedFetch, lanOrigin, 'another')).toBeNull();
  engine.revokeTickets();
  expect([await tickets.renew(phone.cloud.boundedFetch, lanOrigin, renewed?.ticket ?? ''), phone.saved.lan]).toEqual([null, null]);
  world.faults.add({ path: '/auth/lan/ticket', answer: { status: 502 } });
  expect(await tickets.fetchLanTicket({ ...access, accountId: 'somebody else' })).toBeNull();
  expect(phone.lines).toEqual(['ticket LAN/P2P 取票失败 HTTP 502']);
});

it('finds the computer in the home network only where it says that it is', async () => {
  const { clock, world, phone } = await begin();
  const probe = createProbeLan({ clock, send: phone.cloud.boundedFetch });
  const lanOrigin = world.computer('pc-studio').home.origin;
  expect([await probe(lanOrigin), await probe(''), await probe('http://nobody.test')]).toEqual([true, false, false]);
  for (const body of ['{"lan_addr":"http://pc-studio.local:81"}', '{}', '<html>']) {
    world.faults.add({ path: '/agent/health', times: 1, answer: { status: 200, body } });
    expect(await probe(lanOrigin)).toBe(false);
  }
  world.faults.add({ path: '/agent/health', silent: true });
  const silent = probe(lanOrigin);
  await clock.advance(1500);
  expect([await silent, clock.pending()]).toEqual([false, 0]);
});
