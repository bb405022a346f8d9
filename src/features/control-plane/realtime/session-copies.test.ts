import { expect, it } from 'vitest';
import { connectedPhone, startPhone } from '../../../../tests/whole-phone';

it.each(['the user looks elsewhere', 'the app leaves the front'])('keeps as much of a growing answer as was shown when %s', async (why) => {
  const { clock, world, phone, kept, computer, resting, open } = await connectedPhone();
  const [id = '', other = ''] = resting;
  await open(id);
  await computer.otherDevice.send(id, '详细说说');
  await clock.advance(2000);
  const shown = phone.state().activeSessionRows;
  expect(shown.at(-1)).toMatchObject({ kind: 'assistant', streaming: true });
  if (why === 'the app leaves the front') phone.appState.set('background');
  else void phone.state().setActiveSession(other);
  await clock.advance(1500);
  phone.host.dispose();

  world.faults.add({ lose: 'request' });
  const later = startPhone(world, clock, kept);
  await clock.advance(100);
  void later.state().setActiveSession(id);
  await clock.advance(100);
  const { activeSessionRows: rows } = later.state();
  expect(rows.map((row) => row.id)).toEqual(shown.map((row) => row.id));
  expect(rows.at(-1)).toMatchObject({ kind: 'assistant', streaming: false, text: expect.stringMatching(/第 \d+ 步/) as string });
});
