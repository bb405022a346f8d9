import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import { createSeededRandom } from '../../../../lib/random';
import { createWorld } from '../../../../sandbox/world';
import { createMemoryRuntime } from '../../../../tests/memory-runtime';
import type { DisplayReadRequest } from '../storage/display/display-read-repository';
import { isBalance, type Balance } from '../storage/model/display-payloads';
import { startAppCore } from './app-core';

it('hands on which documents a service has made old, and closes the mini apps of whoever leaves', async () => {
  const clock = createManualClock();
  const { http, settings } = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
  const { deps } = createMemoryRuntime(undefined, {}, { clock, http, settings });
  const { store, displayReadRepository, appViews } = startAppCore(deps);
  await Promise.all([store.getState().loginToAccount('13800138001', 'Orvo2027'), clock.advance(5000)]);
  appViews.getState().open('tea-timer');

  const points: DisplayReadRequest<Balance> = {
    scope: 'cloud',
    domain: 'balance',
    key: 'points',
    validate: isBalance,
    fetch: () => Promise.resolve({ balance: 2 }),
  };
  await displayReadRepository.commit(points, { balance: 1 });
  deps.outdated.tell({ scope: 'cloud', domain: 'friend-list' });
  expect(displayReadRepository.peek(points).stale).toBe(false);
  deps.outdated.tell({ scope: 'cloud', domain: 'balance' });
  expect(displayReadRepository.peek(points)).toMatchObject({ data: { balance: 1 }, stale: true });

  await Promise.all([store.getState().logoutAccount(), clock.advance(5000)]);
  expect([displayReadRepository.peek(points).data, appViews.getState().order]).toEqual([null, []]);
});
