import { deepEqual, equal } from 'node:assert/strict';
import { fieldsOf, listOf } from '../../lib/json';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { troubles } from '../../sandbox/wire/troubles';
import { createWorld } from '../../sandbox/world';
import { createDefaultRuntimeHost } from '../../src/features/control-plane/runtime/host';
import { createMemoryRuntime } from '../memory-runtime';
import type { Scenario } from './scenario';

export const scenario: Scenario = {
  about: 'an invitation that was opened before the sign-in makes two people friends, once, whatever fails on the way',
  async run({ say }) {
    const clock = createManualClock();
    const world = createWorld({ clock, random: createSeededRandom(1), chores: 0 });
    /** A phone with nobody signed in. */
    const openPhone = async () => {
      const { deps } = createMemoryRuntime(undefined, {}, { clock, http: world.http, settings: world.settings });
      const host = createDefaultRuntimeHost(deps);
      host.start();
      void host.store.getState().hydrate();
      await clock.advance(1000);
      const ask = async <Reply>(question: Promise<Reply>) => {
        const settled = Promise.allSettled([question]);
        await clock.advance(2000);
        const [result] = await settled;
        if (result.status === 'rejected') throw result.reason;
        return result.value;
      };
      const actions = host.store.getState();
      const listed = async (operation: 'list' | 'requests.list', params = {}) =>
        listOf(fieldsOf(await ask(actions.friendCommand(operation, params)))['items']).map(fieldsOf);
      return { actions, ask, listed, signIn: (phone: string) => ask(actions.loginToAccount(phone, 'Orvo2027')) };
    };
    const friendsOf = async ({ listed }: Awaited<ReturnType<typeof openPhone>>) => (await listed('list')).map(({ nickname }) => nickname);

    const [xiaohe, mara] = [await openPhone(), await openPhone()];
    await xiaohe.signIn('13800138001');
    await xiaohe.ask(xiaohe.actions.friendCommand('remove', { peer: '204977' }));
    equal((await friendsOf(xiaohe)).includes('Mara Lindqvist'), false);
    const { token } = fieldsOf(await xiaohe.ask(xiaohe.actions.friendCommand('invite.create')));
    say('林晓禾 is no longer a friend of Mara and invites her');

    await mara.actions.keepInvite(String(token));
    await mara.signIn('13800138002');
    const waiting = (await mara.actions.waitingInvite()) ?? '';
    equal(waiting, token);
    for (const rule of troubles.friendsDown()) world.faults.add(rule);
    await mara.ask(mara.actions.claimInvite(waiting)).catch((error: unknown) => {
      say(`Mara signs in while their service is down (${String(fieldsOf(error)['status'])}): the invitation stays`);
    });
    equal(await mara.actions.waitingInvite(), token);

    world.faults.clear();
    const claims = [mara.actions.claimInvite(waiting), mara.actions.claimInvite(waiting)];
    deepEqual(await mara.ask(Promise.all(claims)), ['pending', 'pending']);
    equal(await mara.actions.waitingInvite(), null);
    const [request, ...others] = await xiaohe.listed('requests.list', { direction: 'incoming' });
    deepEqual([request?.['requesterName'], request?.['status'], others.length], ['Mara Lindqvist', 'pending', 0]);
    const bell = fieldsOf(await xiaohe.ask(xiaohe.actions.friendCommand('notifications.unread-count')));
    equal(bell['unreadCount'], 1);
    say('later it is claimed, once: the bell of 林晓禾 says 1');

    await xiaohe.ask(xiaohe.actions.friendCommand('requests.accept', { id: request?.['id'] }));
    deepEqual([(await friendsOf(xiaohe)).includes('Mara Lindqvist'), (await friendsOf(mara)).includes('林晓禾')], [true, true]);
    say('she accepts, and each stands in the list of the other');
  },
};
