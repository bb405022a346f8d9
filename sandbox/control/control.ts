// Controls the sandbox: a page with switches for people, and the same as HTTP calls for tests in another process.
import { encodeQR } from 'qr';
import type { Order } from '../account/billing';
import type { Person } from '../account/people';
import type { FaultRule } from '../wire/faults';
import type { Peer } from '../wire/peer';
import { json, Refusal } from '../wire/reply';
import type { Door } from '../wire/request-log';
import { routes, type Call } from '../wire/routes';
import type { World } from '../world';
import { createSwitches, promptsToTry } from './switches';

/**
 * The state reply takes the last 60 entries of the log and turns them round, so that the last one
 * comes first.
 */
const SHOWN = 60;

interface ControlPages {
  /** What a person sees of it all. */
  readonly page: string;
  /** What a computer shows for phones to scan. */
  readonly signIn: string;
  /** Where the app is under a name, if somebody knows. */
  readonly addressOf: ((name: string) => string) | undefined;
}

const html = (body: string) => ({ status: 200, headers: { 'content-type': 'text/html; charset=utf-8' }, body });

/**
 * The switches are made once here and live as long as this control. They keep their state between
 * calls, such as the rules that a lasting switch has put in force and has to take out again.
 */
export function createControl(world: World, { page, signIn, addressOf }: ControlPages): Peer {
  const switches = createSwitches(world);
  const { account } = world;
  // Only what the address names becomes a key; an absent filter is left out instead of standing
  // there as undefined. `?door=lan&method=POST` gives `{ door: 'lan', method: 'POST' }`.
  const search = ({ url }: Call) => {
    const value = (name: string) => url.searchParams.get(name) ?? undefined;
    const [door, computer, method, path, body] = [
      value('door') as Door | undefined,
      value('computer'),
      value('method'),
      value('path'),
      value('body'),
    ];
    return Object.fromEntries(Object.entries({ door, computer, method, path, body }).filter(([, wanted]) => wanted !== undefined));
  };
  // Throws when nobody has the phone number in the address, so the routes that call it go on with
  // a real person and need no check of their own.
  const personBy = ({ params }: Call) => {
    const person = account.people.find(({ phone }) => phone === params['phone']);
    if (person === undefined) throw new Refusal(json({ error: 'no_such_person' }, 404));
    return person;
  };
  // Keeps the order of `world.computers`, which matters: the sign-in routes take the first entry
  // as the computer to name.
  const computersOf = (owner: Person) =>
    world.computers
      .filter(({ ownerId }) => ownerId === owner.id)
      .map(({ id, name, generation, power }) => ({ id, name, generation, isAwake: power.on }));

  return routes({
    'GET /sandbox': () => html(page),
    'GET /sandbox/sign-in/:phone': () => html(signIn),
    'GET /sandbox/sign-in/:phone/state': (call) => {
      const person = personBy(call);
      // Somebody without a computer still gets a name to read, and a person for whom no state of a
      // code is known is told that it has expired.
      return json({ computer: computersOf(person)[0]?.name ?? 'Orvo', code: account.signInCodes.stateOf(person) ?? 'expired' });
    },
    'GET /sandbox/state': () =>
      json({
        switches: switches.map(({ press: _press, on, ...facts }) => ({ ...facts, ...(on === undefined ? {} : { on: on() }) })),
        people: account.people.map((person) => ({
          phone: person.phone,
          password: person.password,
          nickname: person.nickname,
          app: person.home === undefined ? undefined : addressOf?.(person.home),
          computers: computersOf(person),
        })),
        prompts: promptsToTry,
        messages: account.codes.messages.slice(-5).reverse(),
        orders: account.billing.orders().slice(0, 5),
        requests: world.log
          .find()
          .slice(-SHOWN)
          .reverse()
          .map(({ headers: _headers, body, ...request }) => ({
            ...request,
            body: request.computer === undefined ? '' : body.slice(0, 200),
          })),
      }),
    'POST /sandbox/orders/:id/:status': ({ params }) => {
      account.billing.settle(params['id'] ?? '', params['status'] as Order['status']);
      return json();
    },
    'GET /sandbox/sign-in-code/:phone': (call) => {
      const person = personBy(call);
      // The computer is chosen exactly as in the state route above, so that the picture and the
      // page beside it speak of the same one.
      const image = encodeQR(account.signInCodes.show(person, computersOf(person)[0]?.name ?? 'Orvo'), 'svg', { border: 3 });
      return { status: 200, headers: { 'content-type': 'image/svg+xml' }, body: image };
    },
    'POST /sandbox/switches/:id': async ({ params }) => {
      const found = switches.find(({ id }) => id === params['id']);
      if (found === undefined) throw new Refusal(json({ error: 'no_such_switch', ids: switches.map(({ id }) => id) }, 404));
      // Some presses return a promise. Waiting for it means that the reply is sent after the work,
      // and that `on` below tells the state the press has led to.
      await found.press();
      // A switch without `on` answers null, because JSON would drop an undefined field.
      return json({ on: found.on?.() ?? null });
    },
    'POST /sandbox/faults': ({ input }) => {
      // The function that `add` returns for taking the rule out is not kept here; over HTTP the
      // DELETE route below takes rules away.
      world.faults.add(input as FaultRule);
      return json(world.faults.list());
    },
    'DELETE /sandbox/faults': () => {
      world.faults.clear();
      return json();
    },
    'GET /sandbox/diagnostics/:computer': ({ params }) => ({
      status: 200,
      headers: { 'content-type': 'text/plain; charset=utf-8' },
      body: world.computer(params['computer'] ?? '').engine.toldByPhone(),
    }),
    'GET /sandbox/requests': (call) => json(world.log.find(search(call))),
    'DELETE /sandbox/requests': () => {
      world.log.clear();
      return json();
    },
  });
}
