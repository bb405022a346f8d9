import { expect, it } from 'vitest';
import { createManualClock } from '../../../../lib/manual-clock';
import type { LinkOwner } from '../core/owner-keys';
import { LinkCoordinator } from './link-coordinator';
import { OwnedRequestBudget } from './owned-request-budget';

const me: LinkOwner = { accountId: 'me', deviceId: 'pc', environment: 'test', scope: 'control-plane' };
/** What a promise answers, or the message of its failure. */
const outcome = (promise: Promise<unknown>) => promise.catch((error: unknown) => (error as Error).message);

it('makes one round of what comes close together', async () => {
  const clock = createManualClock();
  const link = new LinkCoordinator<string>(clock);
  const begun: string[] = [];
  const ends: (() => void)[] = [];
  const recover = (name: string, options = {}) =>
    outcome(
      link.recover((generation) => {
        begun.push(`${name} in ${generation}`);
        return new Promise((resolve) => ends.push(() => resolve(name)));
      }, options),
    );
  const results = [recover('too early')];
  link.beginSession(me);
  results.push(recover('a'));
  await clock.advance(200);
  results.push(recover('b'), recover('c', { network: 'wifi' }));
  await clock.advance(249);
  expect(begun).toEqual([]);
  await clock.advance(1);
  results.push(recover('d', { network: 'wifi' }), recover('e', { network: 'wifi', supersede: true }));
  await clock.advance(250);
  link.beginSession(me);
  results.push(recover('f'));
  link.close();
  await clock.advance(250);
  for (const end of ends) end();
  const lost = 'link_recovery_superseded';
  expect(begun).toEqual(['c in 1', 'e in 1']);
  expect(await Promise.all(results)).toEqual(['link_coordinator_closed', lost, lost, lost, lost, 'e', lost]);
  expect([link.rounds, link.current, clock.pending()]).toEqual([2, null, 0]);
});

it('ends everything of a link with it, budgets that are still in use too', async () => {
  const clock = createManualClock();
  const link = new LinkCoordinator(clock);
  const { generation } = link.beginSession(me);
  expect([link.accepts(me, generation), link.accepts({ ...me, deviceId: 'other' }, generation)]).toEqual([true, false]);
  const released: string[] = [];
  const note = (name: string) => () => {
    released.push(name);
    throw new Error('ignored');
  };
  link.trackLease(note('lease'));
  link.trackTimer(note('timer'));
  const early = link.trackSubscription(note('early'));
  early();
  early();
  const owner = { clock, signal: new AbortController().signal, trackLease: (release: () => void) => link.trackLease(release) };
  const [done, used] = [new OwnedRequestBudget(owner, 1000), new OwnedRequestBudget(owner, 1000)];
  done.dispose();
  expect(link.counts()).toEqual({ timers: 1, subscriptions: 0, leases: 2 });
  const work = outcome(used.run(() => new Promise(() => undefined)));
  link.beginSession({ ...me, accountId: 'another' });
  expect(await work).toBe('request_aborted');
  expect(released).toEqual(['early', 'timer', 'lease']);
  expect([done.signal.aborted, clock.pending()]).toEqual([false, 0]);
});
