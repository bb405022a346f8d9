// The troubles that a person wants to try by hand, each with a name. Scenarios add finer rules to `world.faults` themselves.
import { textOr } from '../../lib/json';
import { askingSteps } from '../engine/turns/forms';
import { troubles } from '../wire/troubles';
import type { World } from '../world';
import { appSwitches } from './app-switches';
import { friendSwitches } from './friend-switches';
import { groupSwitches } from './group-switches';
import { poolSwitches } from './pool-switches';
import { createSwitchKit, type Switch } from './switch-kit';

type Computer = World['computers'][number];

/**
 * The order in which presses go round; the style switch starts as if the first were shown.
 */
const toolStyles = ['count', 'icons', 'grouped', 'recent'];

/**
 * Makes the whole list for one world. Switches that read a flag of the world agree with any other
 * list made for it, but a lasting one knows only the rules it has added itself, so callers keep
 * one list instead of making it anew for each press.
 */
export function createSwitches(world: World): readonly Switch[] {
  const { faults, lines, account, computers, pace, dialect } = world;
  // The same kit goes to the lists from the other modules, so all their rules land in the faults
  // of this world.
  const kit = createSwitchKit(faults);
  const { lasting, once, next, rarely } = kit;

  // Kept by name because its press is wrapped in the list below.
  const offline = lasting('offline', 'Network', 'No connection at all', { lose: 'request' });

  /** What another device of the owner does, on a computer that is awake. */
  const fromElsewhere = ({ id, engine, otherDevice }: Computer): readonly Switch[] => {
    const group = `${id}-other`;
    // Looked up at the press, since sessions may come and go after the switches were made.
    const newest = () => engine.sessions.all()[0]?.id ?? '';
    // Calling this starts all the answers at once; the switch waits for them together. Each
    // permission is allowed, while each question is answered with null.
    const answers = () => [
      ...engine.interactions.permissions().map(({ requestId }) => otherDevice.decide(textOr(requestId, ''), 'allow')),
      ...engine.interactions.questions().map(({ requestId }) => otherDevice.answer(textOr(requestId, ''), null)),
    ];
    return [
      once(`${id}-rename`, group, 'Another device renames the newest session', () =>
        otherDevice.rename(newest(), '在另一台设备上改的名字'),
      ),
      once(`${id}-prompt`, group, 'Another device sends it a prompt', () => otherDevice.send(newest(), '继续，并告诉我结果')),
      once(`${id}-answer`, group, 'Another device answers what is asked', () => Promise.all(answers())),
      once(`${id}-delete`, group, 'Another device deletes the newest session', () => otherDevice.remove(newest())),
    ].map(rarely);
  };

  const ofComputer = (computer: Computer): readonly Switch[] => {
    const { id, power, engine, home, direct, terrain, otherDevice } = computer;
    const awake: Switch = {
      id: `${id}-awake`,
      group: id,
      title: 'Awake',
      on: () => power.on,
      press: () => {
        power.turn(!power.on);
      },
    };
    // The same rule as in the switch for the home network, yet a switch of its own: each adds and
    // removes its own copy, so turning one off leaves the other's rule in force.
    const throughRelay = lasting(`${id}-relay`, id, 'Only through a relay', { door: 'lan', computer: id, lose: 'request' });
    // An object, so that the place in `toolStyles` outlives a press. It is raised before use: the
    // first press gives index 1, 'icons', and the fourth gives 4 % 4 = 0, 'count'.
    const style = { now: 0 };
    return [
      awake,
      lasting(`${id}-lan`, id, 'Not reachable in the home network', { door: 'lan', computer: id, lose: 'request' }),
      {
        id: `${id}-no-direct`,
        group: id,
        title: 'No direct lines from elsewhere',
        // The other way round than the flag: the switch is on while direct lines are not
        // available.
        on: () => !direct.available,
        press() {
          direct.available = !direct.available;
          // Lines that are open already have to be cut as well. The flag changes first, so they
          // are cut when direct lines are already unavailable. Turning the switch off has nothing
          // to cut.
          if (!direct.available) direct.cut();
        },
      },
      {
        ...throughRelay,
        // Replaces the `on` that the spread brings along, so the switch tells the route of the
        // terrain and not whether its rule is in force.
        on: () => terrain.route === 'relay',
        press() {
          // The rule and the route have to turn together: 'direct' becomes 'relay' as the rule
          // goes in, and back as it comes out. The cut follows in both directions, so that no open
          // line lives on from before the change.
          throughRelay.press();
          terrain.route = terrain.route === 'relay' ? 'direct' : 'relay';
          direct.cut();
        },
      },
      once(`${id}-restart`, id, 'Restart its engine', () => {
        engine.restart();
      }),
      once(`${id}-style`, id, 'Show tool calls in another style', () =>
        otherDevice.chooseToolStyle(toolStyles[++style.now % toolStyles.length] ?? ''),
      ),
      ...fromElsewhere(computer).map((one) => ({ ...one, group: id })),
      ...[
        once(`${id}-forget`, id, 'Restart it, and it forgets what it was sent', () => {
          engine.restart({ forgets: true });
        }),
        once(`${id}-move`, id, 'Give it another address in the home network', () => {
          home.move();
        }),
        once(`${id}-tickets`, id, 'Withdraw the tickets for the home network', engine.revokeTickets),
        once(`${id}-doubt`, id, 'Be unsure about the next prompt for 20 seconds', () => {
          engine.turns.doubtNext(20_000);
        }),
        once(`${id}-timers`, id, 'Have 120 timers, or few again', engine.crowdTimers),
        once(`${id}-murmur`, id, 'Write 2,000 letters at once', () => {
          engine.murmur(2000);
        }),
      ].map(rarely),
    ];
  };

  // The order here is the order in which the control page is told of the switches. Functions such
  // as `lines.break` are passed without their object and must not need it as `this`.
  return [
    {
      ...offline,
      press() {
        // The rule is about requests, so lines that are already open have to be broken separately.
        // It goes in first: a line that is opened again at once then meets it. Turning the switch
        // off breaks the lines too.
        offline.press();
        lines.break();
      },
    },
    lasting('slow', 'Network', 'Answers take 2 to 4 seconds', { delayMs: 2000, jitterMs: 2000 }),
    lasting('train', 'Network', 'Like in a train: one request in five is lost', { jitterMs: 900 }, { lose: 'request', chance: 0.2 }),
    lasting('slow-files', 'Files', 'Files are slow: a photo takes seconds', ...troubles.slowFiles()),
    once(
      'lose-reply',
      'Network',
      'Lose the reply to the next write, after its work is done',
      next({ method: 'POST', door: 'tunnel', lose: 'reply' }),
    ),
    once('break', 'Network', 'Break every open line now', lines.break),
    rarely(lasting('silent', 'Network', 'Every line stays open without a word', { silent: true })),
    rarely(lasting('portal', 'Network', 'A hotel answers with a page of its own', troubles.portal())),
    rarely(once('stale-cursor', 'Files', 'The next page of older messages is asked for too late', next(troubles.staleCursor()))),
    rarely(once('refuse-file', 'Files', 'The next address of a file is not good any more', next(troubles.refuseFile()))),
    rarely(once('damage-file', 'Files', 'The next file arrives damaged', next(troubles.damageFile()))),
    rarely(once('stale', 'Network', 'The next read comes too late for its cut', next(troubles.staleCut()))),
    lasting('slow-speech', 'Assistants', 'Speech takes 7 seconds', troubles.slowSpeech()),
    once('refuse-speech', 'Assistants', 'Speech fails once', next(troubles.refuseSpeech())),
    once('expire', 'Account', 'The sign-in is old: 401 until it is refreshed', account.tokens.expireAccess),
    once('sign-out', 'Account', 'Sign everybody out', () => {
      // Goes through everybody, whether signed in or not.
      for (const { id } of account.people) account.tokens.revoke(id);
    }),
    rarely(once('code-expire', 'Account', 'Codes for signing in are too old', account.signInCodes.expire)),
    rarely(once('code-spend', 'Account', 'Somebody else has used them', account.signInCodes.spend)),
    rarely({
      id: 'payment',
      group: 'Account',
      title: 'Payment is set up',
      on: () => account.billing.isSetUp,
      press() {
        account.billing.isSetUp = !account.billing.isSetUp;
      },
    }),
    {
      id: 'hurry',
      group: 'Assistants',
      title: 'Assistants work ten times as fast',
      // Any speed above 1 counts as on. A speed of 3 set elsewhere would show as on, and a press
      // would bring it to 1, not to 10.
      on: () => pace.speed > 1,
      press() {
        pace.speed = pace.speed > 1 ? 1 : 10;
      },
    },
    rarely({
      id: 'dialect',
      group: 'Network',
      title: 'Other programs take the place of all, with the second dialect',
      on: () => dialect.isSecond,
      press() {
        // The dialect turns before the engines restart, so that they start anew in the one that
        // now holds. This happens in both directions, as a program that takes another's place
        // starts anew either way.
        dialect.isSecond = !dialect.isSecond;
        for (const { engine } of computers) engine.restart();
      },
    }),
    ...poolSwitches(world, kit),
    ...friendSwitches(world, kit),
    ...groupSwitches(world, kit),
    ...appSwitches(world, kit),
    ...computers.flatMap(ofComputer),
  ];
}

/** What to write in a session to see something. */
export const promptsToTry = [
  ['陈列室', 'every kind of row'],
  ['链接', 'links to mini apps'],
  ['每一种问题', `all ${Object.keys(askingSteps).length} ways to ask`],
  ['分头去查，一起做', 'helpers at work'],
  ['写长一点', 'a long answer'],
  ['画一张图表', 'an answer with pictures'],
  ['讲讲公式和流程图', 'formulas and diagrams'],
  ['失败 provider_quota', 'or credits_required, provider_auth, rate_limited …'],
] as const;
