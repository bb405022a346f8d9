import { expect, it } from 'vitest';
import { createPage } from '../../../tests/screens/page';
import { createSampleStore } from '../../../tests/screens/sample-store';
import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import type { AppCore } from '../../features/control-plane/runtime/app-core';
import { createDisplayReadRepository } from '../../features/control-plane/storage/display/display-read-repository';
import { clock } from '../../platform/clock';
import { AppCoreProvider } from '../shell/app-core';
import { useDisplayRead } from './use-display-read';

const page = createPage();

it('asks again with the next network for what could not be read, and for nothing else', async () => {
  const store = createSampleStore();
  const displayReadRepository = createDisplayReadRepository({
    clock,
    currentOwner: (scope) => snapshotOwnerFromState(store.getState(), scope),
    load: () => Promise.resolve(null),
    save: () => Promise.resolve(),
  });
  let asked = 0;
  const request = {
    scope: 'cloud',
    domain: 'balance',
    key: 'points',
    ttlMs: 0,
    validate: (answer: unknown) => typeof answer === 'number',
    fetch: () => (++asked === 1 ? Promise.reject(new TypeError('no network')) : Promise.resolve(asked)),
  } as const;
  function Balance() {
    const { data, error } = useDisplayRead(request, true);
    return error ?? data;
  }
  page.show(
    <AppCoreProvider core={{ store, displayReadRepository } as unknown as AppCore}>
      <Balance />
    </AppCoreProvider>,
  );
  const shown: string[] = [];
  for (const networkRevision of [0, 1, 2]) {
    await page.after(() => {
      store.setState({ networkRevision });
    });
    await page.after(10);
    shown.push(page.text());
  }
  expect(shown).toEqual(['display_refresh_failed', '2', '2']);
});
