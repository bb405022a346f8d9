// What a relay between phones and computers reports of the sessions that went through it.
import { byteCount, timeStamp } from './link-batch';
import { LINK_SCHEMA } from './link-record';
import { exactly, fault, fields, flag, judge, list, oneOf, text, withoutAddresses, type Check, type Verdict } from './record-checks';

const TURN_BATCH_MAX_SESSIONS = 500;
const TURN_TRANSPORTS = ['udp', 'tcp', 'tls', 'dtls', 'unknown'] as const;

/** Packets and bytes received and sent, on the side of the client and on that of its peer. */
const counters = ['client_rp', 'client_rb', 'client_sp', 'client_sb', 'peer_rp', 'peer_rb', 'peer_sp', 'peer_sb'];

const notBeforeStart: Check = (value, session) =>
  timeStamp(value) ?? ((value as number) < (session?.['started_at'] as number) ? fault('before started_at') : undefined);

const sessionChecks = {
  session_id: text(/^[0-9]{1,20}$/),
  user_id: text(/^[A-Za-z0-9_-]{1,64}$/),
  transport: oneOf(TURN_TRANSPORTS),
  started_at: timeStamp,
  updated_at: notBeforeStart,
  closed: flag,
  ...Object.fromEntries(counters.map((name) => [name, byteCount])),
};
const sessions = list(1, TURN_BATCH_MAX_SESSIONS, fields(sessionChecks, Object.keys(sessionChecks)));

const batch = fields(
  {
    schema: exactly(LINK_SCHEMA),
    node: text(/^[a-z0-9_-]{1,32}$/),
    sessions: (value) => sessions(value) ?? withoutAddresses(value),
  },
  ['schema', 'node', 'sessions'],
);

export const validateTurnUsageBatch = (value: unknown): Verdict => judge(batch, value);
