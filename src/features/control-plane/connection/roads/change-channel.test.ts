import { expect, it } from 'vitest';
import { connectedSeed, openCore } from '../../../../../tests/core';
import { createLink } from '../link';
import { createChannelChanges } from './change-channel';

it.each([
  ['confirmed', 1, true, 'told, '],
  ['refused', 1, false, 'told, lost, '],
  ['given up before that', 1, undefined, ''],
  ['of a computer that does not number its routes', undefined, true, ''],
])(
  'tells the computer of a new channel once the app is in step, after 20 seconds too: %s',
  async (_, commitGeneration, agrees, expected) => {
    let told = '';
    const channel = {
      commitGeneration,
      commitRoute() {
        told += 'told, ';
        return agrees === true ? Promise.resolve() : Promise.reject(new Error('rtc_commit_rejected'));
      },
      onLost: () => void (told += 'lost, '),
    };
    const { core, clock } = openCore({ seed: connectedSeed });
    let inUse: typeof channel | null = channel;
    const changes = createChannelChanges(core, { link: createLink(core) } as never, { transport: () => inUse } as never);
    void changes.confirm(channel as never);
    await clock.advance(20_000);
    expect(told).toBe('');
    if (agrees === undefined) inUse = null;
    const { connection, mobileSync } = core.domains;
    await core.submit([connection.health('live'), mobileSync.publishStatus('ready')]);
    await clock.settle();
    expect(told).toBe(expected);
  },
);
