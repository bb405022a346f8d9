// Signing in by a code on the computer's screen: the computer shows a ticket, the phone scans it and confirms.
import type { Clock } from '../../lib/clock';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import type { Person } from './people';
import type { Tokens } from './tokens';

interface Ticket {
  readonly pcName: string;
  readonly owner: Person;
  madeAt: number;
  state: 'shown' | 'scanned' | 'confirmed' | 'used';
}

interface QrTicketsOptions {
  readonly clock: Clock;
  readonly tokens: Tokens;
  readonly makeId: () => string;
}

const LIFETIME_MS = 180_000;

export function createQrTickets({ clock, tokens, makeId }: QrTicketsOptions) {
  const tickets = new Map<string, Ticket>();
  /** The ticket of a call, in the state that the call needs. */
  const take = ({ params }: Call, state: Ticket['state']): Ticket => {
    const ticket = tickets.get(params['id'] ?? '');
    if (ticket === undefined) throw new Refusal(json({ error: 'ticket_not_found' }, 404));
    if (clock.wall() - ticket.madeAt > LIFETIME_MS) throw new Refusal(json({ error: 'ticket_expired' }, 410));
    if (ticket.state !== state) throw new Refusal(json({ error: 'ticket_state' }, 409));
    return ticket;
  };
  const routes: Readonly<Record<string, Handler>> = {
    'POST /api/v1/auth/qr/ticket/:id/scan': (call) => {
      const ticket = take(call, 'shown');
      ticket.state = 'scanned';
      return json({ pcName: ticket.pcName, scannedAt: Math.floor(clock.wall() / 1000) });
    },
    'POST /api/v1/auth/qr/ticket/:id/confirm': (call) => {
      take(call, 'scanned').state = 'confirmed';
      return json({ ok: true });
    },
    'POST /api/v1/auth/qr/ticket/:id/exchange': (call) => {
      const ticket = take(call, 'confirmed');
      ticket.state = 'used';
      return json(tokens.issue(ticket.owner.id, call.text('deviceId')));
    },
  };
  return {
    routes,
    /** How far the newest code of this person has come; undefined when there is none that counts. */
    stateOf(owner: Person): Ticket['state'] | undefined {
      const newest = [...tickets.values()].findLast((ticket) => ticket.owner === owner);
      return newest === undefined || clock.wall() - newest.madeAt > LIFETIME_MS ? undefined : newest.state;
    },
    /** Every code is too old from now on. */
    expire() {
      for (const ticket of tickets.values()) ticket.madeAt = -Infinity;
    },
    /** Every code has been used by somebody else. */
    spend() {
      for (const ticket of tickets.values()) ticket.state = 'used';
    },
    /** What a computer of this person shows as a code. */
    show(owner: Person, pcName: string): string {
      const id = makeId();
      tickets.set(id, { owner, pcName, madeAt: clock.wall(), state: 'shown' });
      return `zezovur://qr-login?t=${id}`;
    },
  };
}
