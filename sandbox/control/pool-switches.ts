// What can go wrong with the paid storage at the cloud server.
import type { World } from '../world';
import type { Switch, SwitchKit } from './switch-kit';

const GROUP = 'Files';

export function poolSwitches({ heavyPool, account }: World, { lasting, once, rarely }: SwitchKit): readonly Switch[] {
  // `money.raise`, `heavyPool.expire` and `heavyPool.expireSigned` are handed to switches below as
  // bare functions, so they must work without their own object as `this`.
  const { manners, money } = heavyPool;
  // Makes a switch of one flag in `manners`. The flag is the only state: `on` reads it at each
  // call and `press` turns it over, so two presses restore what was there.
  const manner = (id: string, title: string, name: keyof typeof manners): Switch => ({
    id,
    group: GROUP,
    title,
    on: () => manners[name],
    press() {
      manners[name] = !manners[name];
    },
  });
  return [
    lasting('slow-pool', GROUP, 'Uploads to the paid pool are slow', { path: '/parts/', method: 'PUT', delayMs: 3000 }),
    ...[
      once('relay-empty', GROUP, 'The relay carries no more files today', () => {
        // Nothing among these switches puts the count back, which is why this is a `once` and has
        // no `on`.
        account.relay.manners.left = 0;
      }),
      {
        id: 'relay-busy',
        group: GROUP,
        title: 'The relay is busy',
        on: () => account.relay.manners.congestion !== '',
        press() {
          account.relay.manners.congestion = account.relay.manners.congestion === '' ? 'node-congestion' : '';
        },
      },
      manner('pool-full', 'The paid pool is full', 'isFull'),
      manner('pool-shut', 'The paid pool shuts this phone out', 'shutsOut'),
      once('pool-price', GROUP, 'The paid pool becomes dearer', money.raise),
      once('pool-poor', GROUP, 'Nobody has money left for it', () => {
        // Writes these three fields into what `purseOf` returns and leaves its other fields alone.
        for (const { id } of account.people) Object.assign(money.purseOf(id), { experience: 0, monthly: 0, paid: 0 });
      }),
      once('pool-expire', GROUP, 'What lies in the paid pool is too old', heavyPool.expire),
      once('pool-signed', GROUP, 'Its signed addresses are not good any more', heavyPool.expireSigned),
    ].map(rarely),
  ];
}
