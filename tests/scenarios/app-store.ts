import { deepEqual, equal } from 'node:assert/strict';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createWorld } from '../../sandbox/world';
import { createCreditService } from '../../src/components/billing/app-store/credit-service';
import { createIapRechargeController, initialIapPanelState } from '../../src/components/billing/app-store/iap-recharge';
import { createDefaultRuntimeHost } from '../../src/features/control-plane/runtime/host';
import { createMemoryPurchaseStore } from '../../src/platform/purchases/memory';
import { createMemoryRuntime } from '../memory-runtime';
import type { Scenario } from './scenario';

const CONFIRM = '/api/v1/billing/apple-iap/confirm';

export const scenario: Scenario = {
  about: 'credits are bought through the App Store: paid for once, credited once, and never by another account',
  async run({ say }) {
    const clock = createManualClock();
    const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
    const { deps } = createMemoryRuntime(undefined, {}, { clock, http: world.http, settings: world.settings });
    const host = createDefaultRuntimeHost(deps);
    host.start();
    void host.store.getState().hydrate();
    await clock.advance(1000);
    const { store, asked, update } = createMemoryPurchaseStore([]);

    /** The panel of whoever signs in. */
    const openAs = async (phone: string) => {
      void host.store.getState().loginToAccount(phone, 'Orvo2027');
      await clock.advance(1000);
      const { askAccount: ask, writeAccount: write } = host.store.getState();
      let state = initialIapPanelState;
      const controller = createIapRechargeController({ store, ...createCreditService({ ask, write }) }, (next) => {
        state = next;
      });
      void controller.load();
      await clock.advance(10);
      return { controller, now: () => state };
    };

    const own = await openAs('13800138001');
    const before = own.now().balance ?? NaN;
    const [pack] = own.now().rows;
    if (pack === undefined) throw new Error('the service sells nothing through the App Store');
    const bought = { productId: pack.appleProductId, transactionId: '712', jws: 'signed', pending: false, raw: null };
    void own.controller.purchase();
    world.faults.add({ path: CONFIRM, answer: { status: 503 } });
    update(bought);
    await clock.advance(60_000);
    deepEqual([own.now().phase, own.now().busy, own.now().retryable], ['pick', null, true]);
    equal(asked.includes('finish 712'), false);
    say(`${pack.name} is paid for, the service is away: ${own.now().error}`);

    world.faults.clear();
    void own.controller.retry();
    await clock.advance(1000);
    deepEqual([own.now().phase, own.now().balance], ['done', before + pack.totalPoints]);
    deepEqual(asked.splice(0).slice(-2), [`buy ${pack.appleProductId}`, 'finish 712']);
    say(`credited after a retry, without another payment: ${own.now().balance} credits`);

    update(bought);
    await clock.advance(1000);
    equal(own.now().balance, before + pack.totalPoints);
    say(`brought once more by the store: ${own.now().notice}`);
    own.controller.dispose();

    const other = await openAs('13800138002');
    asked.splice(0);
    update(bought);
    await clock.advance(1000);
    deepEqual([other.now().phase, other.now().retryable, asked], ['pick', false, []]);
    say(`brought to somebody else: ${other.now().error}`);

    other.controller.dispose();
    host.dispose();
    await clock.advance(5000);
    equal(clock.pending(), 0);
  },
};
