// The program on the computer: it answers the same requests at home, through the tunnel and over a data channel.
import type { Clock } from '../../lib/clock';
import type { Random } from '../../lib/random';
import type { ComputerFacts } from '../cloud/computers';
import type { Peer } from '../wire/peer';
import { json, Refusal } from '../wire/reply';
import { routes } from '../wire/routes';

export interface Engine {
  /** Whoever comes this way has been let in already: the tunnel, the data channel. */
  readonly peer: Peer;
  /** The way in from the home network: it wants a ticket. */
  readonly lanPeer: Peer;
  workspace(): string;
}

interface EngineOptions {
  readonly clock: Clock;
  readonly random: Random;
  readonly facts: ComputerFacts;
}

const TICKET_SECONDS = 86_400;

export function createEngine({ clock, random, facts }: EngineOptions): Engine {
  const tickets = new Map<string, number>();
  const workspace = facts.workspace;

  const issueTicket = () => {
    const ticket = `lan.${facts.id}.${Math.floor(random() * 2 ** 32).toString(36)}.${tickets.size}`;
    tickets.set(ticket, clock.wall() + TICKET_SECONDS * 1000);
    return { access_token: ticket, expires_in: TICKET_SECONDS };
  };

  const peer = routes({
    'GET /agent/health': ({ url }) => json({ ok: true, lan_addr: url.origin }),
    'POST /agent/auth/lan/ticket': () => json(issueTicket()),
    'POST /agent/auth/lan/renew': () => json(issueTicket()),
    'POST /agent/auth/lan/handover': ({ input }) => json({ generation: input['generation'], cursor: input['cursor'] }),
  });

  return {
    peer,
    workspace: () => workspace,
    lanPeer: (request) => {
      const ticket = (request.headers['authorization'] ?? '').replace(/^Bearer /, '');
      if (request.url.pathname !== '/agent/health' && (tickets.get(ticket) ?? 0) <= clock.wall())
        return Promise.resolve(new Refusal(json({ error: 'ticket_invalid' }, 401)).reply);
      return peer(request);
    },
  };
}
