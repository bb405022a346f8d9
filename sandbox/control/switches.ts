// The troubles that a person wants to try by hand, each with a name. Scenarios add finer rules to `world.faults` themselves.
import type { World } from '../world';
import type { FaultRule } from '../wire/faults';

interface Switch {
  readonly id: string;
  readonly group: string;
  readonly title: string;
  /** Absent for what happens once, at each press. */
  readonly on?: () => boolean;
  press(): void;
}

export function createSwitches({
  faults,
  lines,
  account,
  computers,
  pace,
}: Pick<World, 'faults' | 'lines' | 'account' | 'computers' | 'pace'>): readonly Switch[] {
  /** On while its rules are in force. */
  const lasting = (id: string, group: string, title: string, ...rules: readonly FaultRule[]): Switch => {
    let remove: readonly (() => void)[] = [];
    return {
      id,
      group,
      title,
      on: () => remove.length > 0,
      press() {
        const removing = remove;
        remove = removing.length > 0 ? [] : rules.map((rule) => faults.add(rule));
        for (const take of removing) take();
      },
    };
  };
  const once = (id: string, group: string, title: string, press: () => void): Switch => ({ id, group, title, press });
  const next = (rule: FaultRule) => () => {
    faults.add({ times: 1, ...rule });
  };

  const offline = lasting('offline', 'Network', 'No connection at all', { lose: 'request' });

  return [
    {
      ...offline,
      press() {
        offline.press();
        lines.break();
      },
    },
    lasting('slow', 'Network', 'Answers take 2 to 4 seconds', { delayMs: 2000, jitterMs: 2000 }),
    lasting('train', 'Network', 'Like in a train: one request in five is lost', { jitterMs: 900 }, { lose: 'request', chance: 0.2 }),
    lasting('silent', 'Network', 'Every line stays open without a word', { silent: true }),
    once(
      'lose-reply',
      'Network',
      'Lose the reply to the next write, after its work is done',
      next({ method: 'POST', door: 'tunnel', lose: 'reply' }),
    ),
    once('break', 'Network', 'Break every open line now', lines.break),
    once('expire', 'Account', 'The sign-in is old: 401 until it is refreshed', account.tokens.expireAccess),
    once('sign-out', 'Account', 'Sign everybody out', () => {
      for (const { id } of account.people) account.tokens.revoke(id);
    }),
    {
      id: 'hurry',
      group: 'Assistants',
      title: 'Assistants work ten times as fast',
      on: () => pace.speed > 1,
      press() {
        pace.speed = pace.speed > 1 ? 1 : 10;
      },
    },
    ...computers.flatMap((computer): Switch[] => [
      {
        id: `${computer.id}-awake`,
        group: computer.name,
        title: 'Awake',
        on: () => computer.power.on,
        press() {
          computer.power.turn(!computer.power.on);
        },
      },
      lasting(`${computer.id}-lan`, computer.name, 'Not reachable in the home network', {
        door: 'lan',
        computer: computer.id,
        lose: 'request',
      }),
      once(`${computer.id}-restart`, computer.name, 'Restart its engine', computer.engine.restart),
      once(`${computer.id}-tickets`, computer.name, 'Withdraw the tickets for the home network', computer.engine.revokeTickets),
    ]),
  ];
}
