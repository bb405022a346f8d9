import { expect, it } from 'vitest';
import { connectedSeed, openCore } from '../../../../tests/core';
import type { Computer } from '../clients/computer';
import { createApps } from './apps';

it('lists the apps of the chosen computer, and asks anew after five seconds or for another one', async () => {
  const { core, clock, read } = openCore({ seed: connectedSeed });
  let asked = 0;
  const list = () => Promise.resolve([{ id: `app-${++asked}`, name: '泡茶计时' }]);
  const { refreshApps } = createApps(core, { computer: { read: list } as unknown as Computer, later: {} });
  await Promise.all([refreshApps(), refreshApps()]);
  expect(read().apps).toEqual([{ id: 'app-1', name: '泡茶计时', installed: true }]);
  await clock.advance(5000);
  await refreshApps();
  await refreshApps();
  expect(read().apps[0]?.id).toBe('app-2');

  // What the former computer answers late is not the next one's.
  await clock.advance(5000);
  const late = refreshApps();
  await core.submit([core.domains.device.clearBinding(false), core.domains.connection.deviceSelected()], { givesUp: 'computer' });
  await late;
  expect([asked, read().apps]).toEqual([3, []]);
});
