import { expect, it } from 'vitest';
import { troubles } from '../../../../../sandbox/wire/troubles';
import { connectedPhone, startPhone } from '../../../../../tests/whole-phone';
import type { Http } from '../../../../platform/http/port';

it('goes on by itself after something on the line that nobody can read', async () => {
  const { clock, phone, computer, resting, open } = await connectedPhone();
  const [id = ''] = resting;
  await open(id);
  const broken = phone.services().ledger.cursor();
  await broken?.feedChunk('data: half a fra\n\n', broken.consumer.status().connectionGeneration);
  await clock.advance(2000);
  expect(phone.state()).toMatchObject({ realtimeSyncStatus: 'ready', realtimeHealth: 'live', notice: null });
  await computer.otherDevice.send(id, '你好');
  await clock.advance(20_000);
  expect(phone.state().activeSessionRows.at(-1)).toMatchObject({ kind: 'assistant', streaming: false });
  expect(phone.services().ledger.cursor()?.consumer.status()).toMatchObject({ degraded: false, pending: 0 });
});

it('opens the line again when its user goes through the history meanwhile', async () => {
  const { clock, world, phone, resting, open } = await connectedPhone();
  const [id = '', other = ''] = resting;
  await open(id);
  // Nothing is left of what was read of the computer.
  await clock.advance(150_000);
  world.faults.add({ delayMs: 1000, times: 1 });
  world.lines.break();
  await clock.advance(700);
  await phone.finish(phone.state().setActiveSession(other, true));
  await clock.advance(5000);
  expect(phone.state()).toMatchObject({ realtimeSyncStatus: 'ready', realtimeHealth: 'live' });
});

it('reads once more within the same attempt to connect', async () => {
  const { clock, world, phone, computer, resting, open } = await connectedPhone();
  const [id = '', other = ''] = resting;
  await open(id);
  await clock.advance(30_000);
  world.faults.add(troubles.refuse('/agent/sessions?', 500, 'busy', 1));
  world.lines.break();
  await computer.otherDevice.rename(other, '新名字');
  await clock.advance(1000);
  expect(phone.state()).toMatchObject({ connectionState: 'connected', realtimeSyncStatus: 'ready', realtimeHealth: 'live', notice: null });
  expect(phone.state().conversations.map(({ title }) => title)).toContain('新名字');
});

it('is in step with a computer that says that something has happened, but cannot be asked what', async () => {
  const { clock, world, phone, kept } = await connectedPhone();
  phone.host.dispose();
  const http: Http = {
    async request(request) {
      const reply = await world.http.request(request);
      if (!request.url.includes('bootstrap')) return reply;
      const text = (await reply.text()).replace('"conditionalReads":true', '"conditionalReads":false');
      return { ...reply, text: () => Promise.resolve(text) };
    },
  };
  const next = startPhone({ ...world, http, peerConnections: { create: () => Promise.reject(new Error('nobody')) } }, clock, kept);
  await clock.advance(10_000);
  expect(next.state()).toMatchObject({ realtimeSyncStatus: 'ready', realtimeHealth: 'live', notice: null });
});
