import { expect, it } from 'vitest';
import { createDomainStore } from '../../../../../tests/domain-store';
import { mergeStopEpisode } from './stop-episode';

it('keeps the newest word on how far a stop has come', () => {
  const current = mergeStopEpisode(undefined, { epoch: 3, count: 1, phase: 'continuing', lastActionId: '' });
  expect(current).toStrictEqual({ epoch: 3, count: 1, phase: 'continuing', canStop: true });
  const older = [
    { epoch: 2, count: 2, phase: 'stopped' },
    { epoch: 3, count: 0, phase: 'idle' },
    { epoch: 3, count: 1, phase: 'settling' },
    { epoch: 3, count: 1, phase: 'continuing' },
  ];
  const invalid = [
    null,
    'stop',
    { epoch: -1, count: 1, phase: 'stopped' },
    { epoch: 9, count: 3, phase: 'stopped' },
    { epoch: 9, count: 1 },
  ];
  for (const report of [...older, ...invalid]) expect(mergeStopEpisode(current, report)).toBe(current);
  expect(mergeStopEpisode(current, { epoch: 3, count: 1, phase: 'stopped' })).toMatchObject({ phase: 'stopped', canStop: false });
  expect(mergeStopEpisode(current, { epoch: 4, count: 0, phase: 'idle', ownerEpoch: 2 })).toMatchObject({ epoch: 4, ownerEpoch: 2 });
});

it('chains the stops of a session, until the computer says that the chain has ended', async () => {
  const { domains, submit, read } = createDomainStore();
  const { interaction } = domains;
  const stop = async (actionId: string) => {
    const { command, read: started } = interaction.startStop('constructor', actionId);
    await submit(command);
    return started();
  };
  expect(await stop('one')).toEqual({ afterActionId: undefined, ownerEpoch: 0 });
  expect(await stop('two')).toEqual({ afterActionId: 'one', ownerEpoch: 0 });
  expect(read().stopRequestsBySessionId['constructor']).toBe(2);

  const episode = { epoch: 1, ownerEpoch: 5, count: 1, phase: 'stopped', lastActionId: 'two' };
  await submit(interaction.acceptedStop('constructor', episode));
  expect(await stop('three')).toEqual({ afterActionId: 'two', ownerEpoch: 5 });
  // A reply without an episode ends the chain, and the episode's own last stop counts again.
  await submit(interaction.acceptedStop('constructor', undefined, true));
  expect(await stop('four')).toEqual({ afterActionId: 'two', ownerEpoch: 5 });
  const refused = interaction.startStop('constructor', 'five', () => false);
  await submit(refused.command);
  expect(refused.read()).toBeUndefined();
});
