import { expect, it } from 'vitest';
import type { Command } from '../../../../../lib/transition';
import { createDomainStore, testConfig } from '../../../../../tests/domain-store';
import type { RuntimeData } from '../../core/state';
import type { ConnectionState } from './connection-state';

const signedIn: Partial<RuntimeData> = { accountAccessToken: 'access', connectionState: 'connecting' };
const onLan = { ...signedIn, transportMode: 'lan-direct', lanTicket: 'ticket', lanTicketExpiresAtMs: 9, hasConnectedOnce: true } as const;

type Row = readonly [
  name: string,
  start: Partial<RuntimeData>,
  command: (connection: ConnectionState) => Command,
  end: Partial<RuntimeData>,
];
const rows: readonly Row[] = [
  [
    'a way that is adopted connects',
    { ...signedIn, realtimeHealth: 'live' },
    (connection) => connection.publishLan({ lanTicket: 'ticket', lanTicketExpiresAtMs: 9, lanBaseUrl: 'http://lan' }),
    { connectionState: 'connected', accessToken: 'access', transportMode: 'lan-direct', realtimeHealth: 'offline', hasConnectedOnce: true },
  ],
  [
    'a way that is adopted behind a fence is used, but the state stays',
    { ...signedIn, connectionState: 'error', connectionFence: 'auth' },
    (connection) => connection.publishRtc({ lanTicket: null, lanTicketExpiresAtMs: 0, rtcRoute: 'direct' }),
    { connectionState: 'error', connectionFence: 'auth', transportMode: 'webrtc', dcActive: true, accessToken: 'access' },
  ],
  [
    'live events prove a connection',
    signedIn,
    (connection) => connection.health('live'),
    { connectionState: 'connected', realtimeHealth: 'live' },
  ],
  [
    'live events prove nothing after recovery gave up',
    { ...signedIn, connectionState: 'error', connectionFence: 'manual_recovery' },
    (connection) => connection.health('live'),
    { connectionState: 'error', realtimeHealth: 'live' },
  ],
  [
    'live events prove nothing when nobody is signed in',
    { connectionState: 'connecting' },
    (connection) => connection.health('live'),
    { connectionState: 'connecting', realtimeHealth: 'live' },
  ],
  [
    'a refused sign-in raises the fence',
    { ...signedIn, connectionState: 'connected' },
    (connection) => connection.health('offline', { refused: true }),
    { connectionState: 'error', connectionFence: 'auth' },
  ],
  [
    'a failure leaves a way that still works',
    { ...signedIn, connectionState: 'connected', dcActive: true },
    (connection) => connection.failed({ usable: true, retireRtc: true }),
    { connectionState: 'connected', connectionFence: 'none', dcActive: false },
  ],
  [
    'a failure of the sign-in does not',
    { ...signedIn, connectionState: 'connected' },
    (connection) => connection.failed({ usable: true, fence: 'auth' }),
    { connectionState: 'error', connectionFence: 'auth' },
  ],
  [
    'going offline on the local network falls back to the tunnel',
    { ...onLan, connectionState: 'connected' },
    (connection) => connection.networkTransition('none', 2, { offline: true }),
    { connectionState: 'connecting', transportMode: 'tunnel', lanTicket: null, lanTicketExpiresAtMs: 0, networkRevision: 2 },
  ],
  [
    'so does another network',
    { ...onLan, connectionState: 'connected' },
    (connection) => connection.networkTransition('wifi', 1),
    { connectionState: 'connected', transportMode: 'tunnel', lanTicket: null },
  ],
  [
    'news of the same network changes nothing',
    { ...onLan, connectionState: 'connected', networkRevision: 1 },
    (connection) => connection.networkTransition('wifi', 1),
    { connectionState: 'connected', transportMode: 'lan-direct', lanTicket: 'ticket' },
  ],
  [
    'a logout leaves the local way to the next login',
    { ...onLan, accessToken: 'access' },
    (connection) => connection.logoutReset(),
    { connectionState: 'needs-setup', accessToken: null, transportMode: 'lan-direct', lanTicket: 'ticket' },
  ],
];

it.each(rows)('%s', async (_, start, command, end) => {
  const { domains, submit, read } = createDomainStore(start);
  expect(await submit(command(domains.connection))).toEqual({ status: 'committed' });
  expect(read()).toMatchObject(end);
});

it('forgets the computer’s local address with the way that used it', async () => {
  const { domains, submit, read } = createDomainStore({ ...onLan, runtimeConfig: { ...testConfig, lanBaseUrl: 'http://lan' } });
  await submit(domains.connection.dropLan());
  expect(read().runtimeConfig).toStrictEqual(testConfig);
});
