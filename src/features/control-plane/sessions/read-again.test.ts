import { expect, it } from 'vitest';
import { connectedSeed, openCore } from '../../../../tests/core';
import { createLiveProjection } from './model/projection/session-projection';
import { createReadAgain } from './read-again';

async function open(updatedMs: number) {
  const { core, clock } = openCore({ seed: connectedSeed });
  const { sessions } = core.domains;
  const reads: number[] = [];
  const link = { automaticRecoveryStopped: () => false } as never;
  const again = createReadAgain(core, { link, later: {} }, async (id) => {
    reads.push(clock.monotonic());
    await Promise.resolve();
    again.scheduleEmptyProjectionRetry(id);
  });
  await core.submit([sessions.installMetadata([{ id: 's', createdMs: 0, updatedMs }])]);
  await core.submit([sessions.publishSession('s', createLiveProjection, { activate: true })]);
  return { core, clock, again, reads };
}

it('reads a turn once it has settled, and a gap at once, while the session is open', async () => {
  const { core, clock, again, reads } = await open(1000);
  again.readAgain('s', 'settled');
  again.readAgain('s', 'settled');
  again.readAgain('other');
  await clock.advance(1499);
  expect(reads.splice(0)).toEqual([]);
  await clock.advance(1);
  again.readAgain('s');
  again.readAgain('s');
  expect(reads.splice(0)).toEqual([1500, 1500]);
  again.readAgain('s', 'settled');
  await core.submit([core.domains.sessions.showNone()]);
  await clock.advance(2000);
  expect(reads).toEqual([]);
  expect(['s', 'other', 'third'].filter(again.isOwed)).toEqual(['s', 'other']);
  again.noteRead('other', false);
  expect(again.isOwed('other')).toBe(true);
  again.noteRead('other', true);
  expect(again.isOwed('other')).toBe(false);
});

it('asks three more times for a session that must have messages', async () => {
  const old = await open(60_000);
  old.again.scheduleEmptyProjectionRetry('s');
  await old.clock.advance(10_000);
  expect(old.reads).toEqual([200, 600, 1400]);
  const young = await open(59_999);
  young.again.scheduleEmptyProjectionRetry('s');
  await young.clock.advance(10_000);
  expect(young.reads).toEqual([]);
});
