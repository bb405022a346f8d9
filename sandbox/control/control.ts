// The sandbox in somebody's hand: a page with its switches, and the same as calls for tests in another process.
import { renderSVG } from 'uqr';
import type { FaultRule } from '../wire/faults';
import type { Peer } from '../wire/peer';
import { json, Refusal } from '../wire/reply';
import type { Door } from '../wire/request-log';
import { routes, type Call } from '../wire/routes';
import type { World } from '../world';
import { createSwitches } from './switches';

const SHOWN = 60;

/** `page` is the HTML that a person sees. */
export function createControl(world: World, page: string): Peer {
  const switches = createSwitches(world);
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
  return routes({
    'GET /sandbox': () => ({ status: 200, headers: { 'content-type': 'text/html; charset=utf-8' }, body: page }),
    'GET /sandbox/state': () =>
      json({
        switches: switches.map(({ id, group, title, on }) => ({ id, group, title, ...(on === undefined ? {} : { on: on() }) })),
        people: world.account.people.map(({ phone, password, nickname }) => ({ phone, password, nickname })),
        messages: world.account.codes.messages.slice(-5).reverse(),
        requests: world.log
          .find()
          .slice(-SHOWN)
          .reverse()
          .map(({ order, at, door, computer, method, path, status, tookMs }) => ({
            order,
            at,
            door,
            computer,
            method,
            path,
            status,
            tookMs,
          })),
      }),
    'GET /sandbox/sign-in-code/:phone': ({ params }) => {
      const person = world.account.people.find(({ phone }) => phone === params['phone']);
      if (person === undefined) throw new Refusal(json({ error: 'no_such_person' }, 404));
      const computer = world.computers.find(({ ownerId }) => ownerId === person.id)?.name ?? 'Orvo';
      const image = renderSVG(world.account.showSignInCode(person, computer), { border: 3 });
      return { status: 200, headers: { 'content-type': 'image/svg+xml' }, body: image };
    },
    'POST /sandbox/switches/:id': ({ params }) => {
      const found = switches.find(({ id }) => id === params['id']);
      if (found === undefined) throw new Refusal(json({ error: 'no_such_switch', ids: switches.map(({ id }) => id) }, 404));
      found.press();
      return json({ on: found.on?.() ?? null });
    },
    'POST /sandbox/faults': ({ input }) => {
      world.faults.add(input as FaultRule);
      return json(world.faults.list());
    },
    'DELETE /sandbox/faults': () => {
      world.faults.clear();
      return json();
    },
    'GET /sandbox/requests': (call) => json(world.log.find(search(call))),
    'DELETE /sandbox/requests': () => {
      world.log.clear();
      return json();
    },
  });
}
