// The phone's link to the chosen computer: which way carries its calls, and whether it works.
//
//   needs-setup ─ a computer is chosen ─> connecting ─ a way is adopted, or events flow ─> connected
//                                            ^──────────── recovery ────────── error <──────┘
//
// A fence (a refused sign-in, or a recovery that gave up) keeps the state where it is until the user or a new recovery lifts it.
import { createOwnedSlice } from '../../core/owned-slice';
import { DOMAIN_FIELDS } from '../../core/state';
import type { ConnectionData } from '../../core/state';
import type { Guard } from '../../core/state-domain';

type Health = ConnectionData['realtimeHealth'];
type Fence = Exclude<ConnectionData['connectionFence'], 'none'>;

interface RouteBegin {
  /** The user sees nothing of it. */
  readonly quiet?: boolean;
}
interface Ticket<Held extends string | null> {
  readonly lanTicket: Held;
  readonly lanTicketExpiresAtMs: number;
  /** The line of events stays as it is. */
  readonly keepsLine?: boolean;
}
interface LanRoute extends Ticket<string> {
  readonly lanBaseUrl: string;
}
interface RtcRoute extends Ticket<string | null> {
  readonly rtcRoute: ConnectionData['rtcRoute'];
}
interface Failure {
  /** Some way still carries calls. */
  readonly usable?: boolean;
  readonly retireRtc?: boolean;
  readonly fence?: Fence | null;
}
interface SignedIn {
  readonly accountAccessToken: string | null;
}

const rtcRetired = { dcActive: false, rtcRoute: 'unknown', realtimeHealth: 'offline' } as const;
/** Its address is known only while the local way is in use. */
const notLocal = { 'runtimeConfig.lanBaseUrl': undefined } as const;
const lanCleared = { lanTicket: null, lanTicketExpiresAtMs: 0, ...notLocal } as const;
const expose = ({ accountAccessToken }: SignedIn) => ({ accessToken: accountAccessToken });
const connecting = { connectionState: 'connecting' } as const;

/** What every adopted way has in common. */
const adopted = ({ connectionFence }: Pick<ConnectionData, 'connectionFence'>, reads: SignedIn) => ({
  ...expose(reads),
  ...(connectionFence === 'none' ? ({ connectionState: 'connected' } as const) : {}),
  hasConnectedOnce: true,
});

export function createConnectionState() {
  const { registration, update } = createOwnedSlice({
    name: 'connection',
    fields: DOMAIN_FIELDS.connection,
    reads: ['accountAccessToken'],
  });

  return {
    registration,
    exposeToken: (guard?: Guard) => update((_, reads) => expose(reads), guard),
    /** Another way is looked for. */
    beginRoute: ({ quiet = false }: RouteBegin = {}, guard?: Guard) =>
      update(
        ({ transportMode }, reads) => ({
          ...expose(reads),
          ...(transportMode === 'lan-direct' ? {} : notLocal),
          connectionFence: 'none',
          ...(quiet ? {} : connecting),
        }),
        guard,
      ),
    /** `offline`: the connection was lost with the network. In another one the local way has to be found anew. */
    networkTransition: (
      networkType: string,
      networkRevision: number,
      { offline = false }: { readonly offline?: boolean } = {},
      guard?: Guard,
    ) =>
      update(
        ({ transportMode, networkRevision: before }) => ({
          networkType,
          networkRevision,
          ...(offline ? { ...connecting, realtimeHealth: 'offline' } : {}),
          ...(transportMode === 'lan-direct' && networkRevision !== before ? { transportMode: 'tunnel', ...lanCleared } : {}),
        }),
        guard,
      ),
    publishLan: ({ lanTicket, lanTicketExpiresAtMs, lanBaseUrl, keepsLine = false }: LanRoute, guard?: Guard) =>
      update(
        (own, reads) => ({
          ...(keepsLine ? {} : { realtimeHealth: 'offline' }),
          dcActive: false,
          rtcRoute: 'unknown',
          transportMode: 'lan-direct',
          lanTicket,
          lanTicketExpiresAtMs,
          'runtimeConfig.lanBaseUrl': lanBaseUrl,
          ...adopted(own, reads),
        }),
        guard,
      ),
    publishRtc: ({ lanTicket, lanTicketExpiresAtMs, rtcRoute, keepsLine = false }: RtcRoute, guard?: Guard) =>
      update(
        (own, reads) => ({
          ...(keepsLine ? {} : { realtimeHealth: 'offline' }),
          transportMode: 'webrtc',
          dcActive: true,
          rtcRoute,
          lanTicket,
          lanTicketExpiresAtMs,
          ...notLocal,
          ...adopted(own, reads),
        }),
        guard,
      ),
    publishTunnel: (guard?: Guard) =>
      update(
        (own, reads) => ({
          ...rtcRetired,
          transportMode: 'tunnel',
          lanTicket: null,
          ...notLocal,
          ...adopted(own, reads),
        }),
        guard,
      ),
    sourceLost: (guard?: Guard) => update(() => ({ transportMode: 'tunnel', ...rtcRetired, ...notLocal }), guard),
    dropLan: (guard?: Guard) => update(() => ({ transportMode: 'tunnel', ...rtcRetired, ...lanCleared }), guard),
    renewLan: (lanTicket: string, lanTicketExpiresAtMs: number, guard?: Guard) =>
      update(() => ({ lanTicket, lanTicketExpiresAtMs }), guard),
    /** `refused`: the line ended because the sign-in was refused. */
    health: (realtimeHealth: Health, { refused = false }: { readonly refused?: boolean } = {}, guard?: Guard) =>
      update(({ connectionState, connectionFence }, { accountAccessToken }) => {
        if (refused) return { realtimeHealth, connectionState: 'error', connectionFence: 'auth' };
        const proves = realtimeHealth === 'live' && connectionState !== 'needs-setup' && connectionFence === 'none';
        return proves && accountAccessToken ? { realtimeHealth, connectionState: 'connected' } : { realtimeHealth };
      }, guard),
    /**
     * The app has been away. The local way keeps its place, but not its ticket: any network may answer there by now, so calls go through
     * the cloud until it has proven itself.
     */
    suspended: () =>
      update(({ transportMode }) => ({ realtimeHealth: 'offline', ...(transportMode === 'lan-direct' ? { lanTicket: null } : {}) })),
    lifecycle: (connectionState: ConnectionData['connectionState']) => update(() => ({ connectionState })),
    /** A way that still carries calls keeps the state, unless the sign-in was refused. */
    failed: ({ usable = false, retireRtc = false, fence = null }: Failure = {}, guard?: Guard) =>
      update(
        () => ({
          ...(usable && fence !== 'auth' ? {} : { connectionState: 'error' }),
          ...(fence === null ? {} : { connectionFence: fence }),
          ...(retireRtc ? rtcRetired : {}),
        }),
        guard,
      ),
    loginReset: () =>
      update(() => ({
        ...rtcRetired,
        accessToken: null,
        hasConnectedOnce: false,
        transportMode: 'tunnel',
        ...lanCleared,
        connectionState: 'needs-setup',
        connectionFence: 'none',
      })),
    logoutReset: (guard?: Guard) =>
      update(
        () => ({
          ...rtcRetired,
          accessToken: null,
          connectionState: 'needs-setup',
          connectionFence: 'none',
          ...notLocal,
        }),
        guard,
      ),
    deviceSelected: () => update(() => ({ ...rtcRetired, ...connecting, accessToken: null, transportMode: 'tunnel', ...lanCleared })),
    /** What a mini app sees of the direct way that it asked for. */
    preparation: (
      directPreparationStatus: ConnectionData['directPreparationStatus'],
      directPreparationAttempts: number,
      directPreparationIntentId: string | null,
      guard?: Guard,
    ) => update(() => ({ directPreparationStatus, directPreparationAttempts, directPreparationIntentId }), guard),
  };
}
export type ConnectionState = ReturnType<typeof createConnectionState>;
