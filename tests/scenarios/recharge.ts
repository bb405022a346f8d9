/*
 * Buys credits through the recharge model against a simulated service, on a clock that moves only
 * when told to. A signed-in host lends its account calls to the model; each step then acts on the
 * model, advances the clock and compares the model's state with the orders and reads that the
 * service has seen. The steps share one world and one request log, so the expected read counts
 * build on each other. Faults stay in force until they are cleared, which has to happen before the
 * next order.
 */
import { deepEqual, equal } from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld } from '../../sandbox/world';
import { createRecharge } from '../../src/components/billing/recharge';
import { createDefaultRuntimeHost } from '../../src/features/control-plane/runtime/host';
import { createMemoryAppState } from '../../src/platform/app-state/memory';
import { createMemoryRuntime } from '../memory-runtime';
import type { Scenario } from './scenario';

const ORDERS = '/api/v1/billing/payment-orders';

export const scenario: Scenario = {
  about: 'credits are bought: one order for a double tap, asked for every three seconds while the app is in front, until they are there',
  async run({ say }) {
    const clock = createManualClock();
    const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
    const appState = createMemoryAppState();
    const { deps } = createMemoryRuntime(undefined, {}, { clock, http: world.http, settings: world.settings });
    const host = createDefaultRuntimeHost(deps);
    host.start();
    void host.store.getState().hydrate();
    await clock.advance(1000);
    void host.store.getState().loginToAccount('13800138001', 'Orvo2027');
    await clock.advance(1000);
    const { askAccount: ask, writeAccount: write } = host.store.getState();
    const { billing } = world.account;
    // The slash at the end limits the count to reads below the collection, which are those of a
    // single order.
    const reads = () => world.log.find({ method: 'GET', path: `${ORDERS}/` }).length;

    const recharge = createRecharge({ account: { ask, write }, clock, appState });
    const now = recharge.state.getState;
    const close = recharge.open();
    await clock.advance(10);
    // A missing balance becomes NaN, so the sum expected at the end could not equal a real
    // balance.
    const before = now().balance ?? NaN;
    say(`${before} credits, ${now().products.length} packs, chosen: ${now().product?.name}`);

    // A pack with a single channel shows that choosing another one is ignored: the channel stays
    // 'alipay'.
    const onlyAlipay = now().products.find(({ channels }) => channels.length === 1);
    const common = now().products[1];
    if (onlyAlipay === undefined || common === undefined) throw new Error('the service sells other packs');
    recharge.choose(onlyAlipay);
    recharge.chooseChannel('wechat');
    equal(now().channel, 'alipay');
    recharge.choose(common);
    // Neither call is awaited, so the second comes while the first is still running and must not
    // create another order. The channel chosen after them has no effect either, because the order
    // is already being made.
    void recharge.pay();
    void recharge.pay();
    recharge.chooseChannel('wechat');
    await clock.advance(10);
    deepEqual([now().phase, billing.orders().length, now().channel], ['qr', 1, 'alipay']);
    say(`a double tap: one order over ${now().order?.amount}`);

    equal(reads(), 1);
    await clock.advance(9000);
    // One read came at once with the order, and 9000 ms at one read every 3000 ms add three.
    equal(reads(), 4);
    appState.set('background');
    await clock.advance(600_000);
    // Ten minutes would be 200 reads at the usual pace. The return to the front then brings one
    // within 10 ms, without waiting for the next interval.
    equal(reads(), 4);
    appState.set('active');
    await clock.advance(10);
    equal(reads(), 5);
    say('asked for every 3 s; not at all for ten minutes in the payment app, and at once on return');

    world.faults.add({ path: ORDERS, answer: { status: 500 } });
    await clock.advance(9 * 3000);
    // One good read between two runs of nine failures sets the count back. If failures were added
    // up over the whole order, the second run would already reach ten.
    world.faults.clear();
    equal(now().pollError, null);
    await clock.advance(3000);
    world.faults.add({ path: ORDERS, answer: { status: 500 } });
    await clock.advance(9 * 3000);
    equal(now().pollError, null);
    await clock.advance(3000);
    const given = reads();
    // Another minute has room for 20 reads, so an unchanged count shows that asking has stopped
    // and not merely slowed down.
    await clock.advance(60_000);
    equal(reads(), given);
    say(`nine failures are borne, the tenth in a row ends it: ${now().pollError}`);

    world.faults.clear();
    // The order whose polling ended has to be left first; the next payment then makes a new one,
    // and that is the one settled here.
    recharge.leaveOrder();
    await recharge.pay();
    billing.settle(now().order?.id ?? '', 'credited');
    // One interval of 3000 ms and a little more, so that the next read finds the order credited.
    await clock.advance(3010);
    deepEqual([now().phase, now().balance], ['done', before + common.totalPoints]);
    say(`paid: ${now().balance} credits`);

    close();
    host.dispose();
    await clock.advance(5000);
    // The wait is longer than one interval, so a timer that set itself again after closing would
    // still show up as pending.
    equal(clock.pending(), 0);
  },
};
