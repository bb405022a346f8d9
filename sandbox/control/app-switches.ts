// What happens to mini apps on the computers that are awake, and what their market answers.
import type { InstalledApps } from '../apps/installed';
import { troubles } from '../wire/troubles';
import type { World } from '../world';
import type { Switch, SwitchKit } from './switch-kit';

/**
 * Lists the switches that change mini apps while the sandbox runs. Some act directly on the
 * installed apps of the computers, some put trouble in the way of coming requests, and the full
 * disk keeps its state on the disks themselves. The switch kit turns each description into a
 * switch, and the last group also goes through its rarely.
 */
const GROUP = 'Mini apps';
const APP = 'echo';

export function appSwitches({ computers }: World, { lasting, once, next, rarely }: SwitchKit): readonly Switch[] {
  // Power is looked at when the switch is pressed, not when the list is built. A computer that is
  // off is passed over, and nothing here makes up for it later.
  const everywhere = (act: (apps: InstalledApps) => void) => () => {
    for (const { power, engine } of computers) if (power.on) act(engine.apps);
  };
  const toApp = (type: string, more = {}) =>
    everywhere((apps) => {
      apps.tell(type, APP, more);
    });
  // Fetched once for all switches, while isFull is read at each question; a change made elsewhere
  // to the same disk object therefore shows as well.
  const disks = computers.map(({ engine }) => engine.apps.disk);
  return [
    once(
      'app-publish',
      GROUP,
      '回声 has a new version',
      everywhere((apps) => apps.publish(APP)),
    ),
    once(
      'app-intent',
      GROUP,
      '回声 is asked to do something',
      toApp('ext.intent.received', { intent: 'greeting', payload: { from: '电脑' } }),
    ),
    once('app-focus', GROUP, '回声 comes to the front', toApp('ext.ui.focus')),
    once(
      'app-remove',
      GROUP,
      '回声 is taken away',
      everywhere((apps) => apps.remove(APP)),
    ),
    once(
      'app-install',
      GROUP,
      '回声 is installed again',
      everywhere((apps) => apps.add(APP)),
    ),
    once(
      'app-favorite',
      GROUP,
      'The computer marks Word Garden as a favourite',
      everywhere((apps) => {
        // Adding comes first, so that there is an app to mark.
        apps.add('word-garden');
        apps.mark('word-garden', true);
      }),
    ),
    {
      id: 'app-disk',
      group: GROUP,
      title: 'The disk is full: nothing can be installed',
      on: () => disks.some(({ isFull }) => isFull),
      press() {
        // Decided once, before the loop: asked again inside it, the first changed disk would alter
        // the answer for the next. One full disk among several counts as on, so a press then frees
        // them all. Computers that are off are included here.
        const isFull = !disks.some((disk) => disk.isFull);
        for (const disk of disks) disk.isFull = isFull;
      },
    },
    ...[
      once(
        'app-many',
        GROUP,
        'There are 60 more',
        everywhere((apps) => apps.addMany()),
      ),
      once(
        'app-data',
        GROUP,
        "回声's data has changed",
        everywhere((apps) => apps.changeData(APP)),
      ),
      once('app-damaged', GROUP, 'The next package is not what it should be', next(troubles.damagedPackage())),
      once('app-unsure', GROUP, 'The next job of an app is taken, or not', next(troubles.unsureJob())),
      once('app-portal', GROUP, "A page of somebody else answers an app's next job", next(troubles.portal('/agent/sysapp/agent/send', 1))),
      lasting('market-refuses', GROUP, 'You may open none of them', troubles.refuseAccess()),
      lasting('market-down', GROUP, 'Nobody knows who may open them', { door: 'market', answer: { status: 503 } }),
      lasting('market-silent', GROUP, 'The market says nothing', { door: 'market', silent: true }),
      lasting('favorites-refused', GROUP, 'Favourites are not taken', troubles.refuseFavorites()),
      lasting('favorites-stranger', GROUP, 'The computer is signed in as somebody else', troubles.strangersFavorites()),
    ].map(rarely),
  ];
}
