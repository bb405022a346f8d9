import { expect, it } from 'vitest';
import { connectedPhone } from '../../../../../tests/whole-phone';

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
