// An app may begin behind others, its network may be told late, and what it has saved may be slow to come: in any order.
import { expect, it } from 'vitest';
import { createSeededRandom } from '../../lib/random';
import { isHealthy } from '../../src/features/control-plane/connection/model/how-connected';
import { createStorageProcess, type StorageProcess } from '../../src/platform/storage-faults';
import { connectedPhone, startPhone } from '../whole-phone';

/** Answers nothing until it is opened. */
function createSlowStorage(): StorageProcess & { readonly open: () => void } {
  const storage = createStorageProcess();
  let open = () => undefined as void;
  const isOpen = new Promise<void>((resolve) => {
    open = resolve;
  });
  return { ...storage, open, call: (kind, key, run) => isOpen.then(() => storage.call(kind, key, run)) };
}

const moments = ['the saved state is there', 'the user looks', 'the network is told', 'the user looks away and back'] as const;
const orders = (rest: readonly (typeof moments)[number][]): readonly (typeof moments)[number][][] =>
  rest.length === 0 ? [[]] : rest.flatMap((first) => orders(rest.filter((one) => one !== first)).map((others) => [first, ...others]));

it('connects, and sends what the user writes, in whatever order a start goes', async () => {
  const { phone: last, clock, world, kept, resting } = await connectedPhone();
  last.host.dispose();
  const random = createSeededRandom(1);
  const pass = (most: number) => clock.advance(Math.floor(random() * most));
  for (const order of [...orders(moments), ...orders(['the saved state is there', 'the user looks'])]) {
    const storage = createSlowStorage();
    const phone = startPhone(world, clock, { ...kept }, storage, {}, 'background');
    const { appState, networkInfo, state } = phone;
    if (order.includes('the network is told')) networkInfo.set({ type: 'none', connected: false });
    const happen: Readonly<Record<(typeof moments)[number], () => unknown>> = {
      'the saved state is there': storage.open,
      'the user looks': () => appState.set('active'),
      'the network is told': () => networkInfo.set({ type: 'wifi', connected: true }),
      async 'the user looks away and back'() {
        const before = appState.current();
        appState.set(before === 'active' ? 'background' : 'active');
        await pass(20_000);
        appState.set(before);
      },
    };
    for (const moment of order) {
      await pass(1000);
      await happen[moment]();
    }
    await clock.advance(6000);
    expect([isHealthy(state()), order]).toEqual([true, order]);
    world.log.clear();
    await phone.finish(state().sendPrompt(resting[0] ?? '', '你好'));
    expect(Object.values(world.log.perRequest({ method: 'POST', path: '/prompt' }))).toEqual([1]);
    phone.host.dispose();
  }
});
