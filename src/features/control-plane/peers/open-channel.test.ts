import { describe, expect, it } from 'vitest';
import type { Clock } from '../../../../lib/clock';
import { fieldsOf, textOr } from '../../../../lib/json';
import { createManualClock } from '../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../lib/random';
import { createWorld } from '../../../../sandbox/world';
import { pickUpDirectPhone } from '../../../../tests/contracts/direct-phone';
import type { PeerConnection } from '../../../platform/peer-connection/port';

async function begin() {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  const phone = await pickUpDirectPhone({ world, clock });
  const { ticket = '' } = (await phone.tickets.fetchLanTicket(phone.access)) ?? {};
  const idle = clock.pending();
  return { clock, world, computer: world.computer('pc-studio'), phone, ticket, signal: new AbortController().signal, idle };
}

it('opens a channel and learns from the answer what the computer can do', async () => {
  const { clock, world, computer, phone, ticket, signal } = await begin();
  const opening = phone.openChannel(phone.access, { ticket, signal });
  await clock.advance(1000);
  const transport = await opening;
  expect(transport).toMatchObject({ isOpen: true, isDirect: true, commitGeneration: 1, supportsParallelRecovery: true });
  expect(phone.lines).toEqual(['dc 候选对 host-v4↔host-v4']);
  const signals = world.log.find({ path: '/rtc/offer', door: 'server' }).map(({ body }) => JSON.parse(body) as object);
  expect(signals).toEqual([
    expect.objectContaining({ rtc_commit: true, lan_ticket: ticket, phone_device_id: 'mob_1', rtc_bulk_channel: 'orvo-bulk-v1' }),
    expect.objectContaining({ ice_update: true, ice_candidate_seq: 1, ice_complete: true }),
  ]);
  transport?.close();
  await clock.advance(10);
  expect(computer.direct.open).toEqual([]);

  computer.terrain.route = 'relay';
  const relayed = phone.openChannel(phone.access, { ticket, signal });
  await clock.advance(1000);
  expect(await relayed).toMatchObject({ isRelayed: true, isDirect: false });
});

it('is content with one channel where the phone cannot open a second', async () => {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  const create = async () => {
    const connection = await world.peerConnections.create([]);
    const createChannel = (label: string) => {
      if (label !== 'orvo') throw new Error('no more channels');
      return connection.createChannel(label);
    };
    return Object.assign(Object.create(connection) as PeerConnection, { createChannel });
  };
  const phone = await pickUpDirectPhone({ world, clock, connections: { create } });
  const { ticket = '' } = (await phone.tickets.fetchLanTicket(phone.access)) ?? {};
  const opening = phone.openChannel(phone.access, { ticket, signal: new AbortController().signal });
  await clock.advance(1000);
  expect((await opening)?.isOpen).toBe(true);
});

type Scene = Awaited<ReturnType<typeof begin>>;

describe('answers null and leaves nothing open when', () => {
  it.each<readonly [string, string, (scene: Scene) => unknown]>([
    ['the computer takes no offers', 'signal_failed', ({ computer }) => (computer.direct.available = false)],
    [
      'the computer knows the ticket no longer',
      'signal_failed',
      ({ computer }) => {
        computer.engine.revokeTickets();
      },
    ],
    ['the answer does not come', 'signal_timeout', ({ world }) => world.faults.add({ path: '/rtc/offer', silent: true })],
    ['the two cannot reach each other', 'dc_timeout', ({ computer }) => (computer.terrain.route = 'none')],
  ])('%s', async (_why, code, trouble) => {
    const scene = await begin();
    const { clock, phone, ticket, signal, computer, idle } = scene;
    trouble(scene);
    const opening = phone.openChannel(phone.access, { ticket, signal });
    await clock.advance(19_000);
    expect(await opening).toBeNull();
    expect(phone.reports).toMatchObject([{ ok: false, code, superseded: false }]);
    expect([computer.direct.open, clock.pending()]).toEqual([[], idle]);
  });

  it('its caller leaves at any moment, or another road was taken', async () => {
    const { clock, phone, ticket, signal, computer, idle } = await begin();
    computer.terrain.delayMs = [20, 20];
    for (const after of [0, 1, 20, 59]) {
      const caller = new AbortController();
      const opening = phone.openChannel(phone.access, { ticket, signal: caller.signal });
      await clock.advance(after);
      caller.abort();
      expect(await opening).toBeNull();
    }
    expect(await phone.openChannel(phone.access, { ticket, signal, acceptAnswer: () => false })).toBeNull();
    await clock.advance(200);
    expect(phone.reports.map(({ superseded }) => superseded)).toEqual([true, true, true, true, true]);
    expect([computer.direct.open, clock.pending()]).toEqual([[], idle]);
  });
});

it('makes its offer again, complete, to a computer that hears no later news', async () => {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  const offers: string[] = [];
  const phone = await pickUpDirectPhone({
    world,
    clock,
    connections: { create: async (servers) => findingMore(await world.peerConnections.create(servers), clock) },
    linkSignalRoute: () =>
      Promise.resolve(async (body) => {
        offers.push(textOr(fieldsOf(body)['offer_sdp'], ''));
        const { body: answer } = await world.computer('pc-studio').direct.offer(fieldsOf(body));
        return { ...fieldsOf(JSON.parse(answer as string)), ice_id: undefined };
      }),
  });
  const { ticket = '' } = (await phone.tickets.fetchLanTicket(phone.access)) ?? {};
  const opening = phone.openChannel(phone.access, { ticket, signal: new AbortController().signal });
  await clock.advance(1000);
  expect([(await opening)?.isOpen, offers.map((sdp) => sdp.includes('second'))]).toEqual([true, [false, true]]);
});

/** The same connection, which finds one more way to the phone after half a second. */
function findingMore(connection: PeerConnection, clock: Clock): PeerConnection {
  const isDone = () => clock.monotonic() >= 500;
  return {
    ...connection,
    get localSdp() {
      return `${connection.localSdp}${isDone() ? 'a=candidate:2 second\r\n' : ''}`;
    },
    get gathering() {
      return isDone() ? 'complete' : 'gathering';
    },
    get ice() {
      return connection.ice;
    },
    listen({ gathering, ...events }) {
      const cancel = clock.schedule(() => gathering?.(), 500 - clock.monotonic());
      const forget = connection.listen(events);
      return () => {
        cancel();
        forget();
      };
    },
  };
}
