// The cloud server: the list of a user's computers, and a tunnel to each that is online.
import type { Clock } from '../../lib/clock';
import type { AccountService } from '../account/account-service';
import type { DirectLines } from '../channel/direct-lines';
import type { Peer } from '../wire/peer';
import { json, Refusal } from '../wire/reply';
import { routes, type Call } from '../wire/routes';
import type { ComputerFacts } from './computers';
import type { HeavyPool } from './heavy-pool';
import type { HomeAddress } from './home-address';
import { LARGEST_PARCEL, type Parcels } from './parcels';
import type { Power } from './power';

/**
 * Builds one peer out of a route table, with a handler for each request a phone sends about its
 * owner's computers. Requests aimed at one computer pass through owned, which ties the id in the
 * path to the signed-in person, and then online, which asks for power. What gets past both is
 * answered here, laid down as a parcel, handed to the direct lines, or sent on to the engine
 * through the tunnel. Power and workspace are read anew at each call, so an answer shows the
 * computer as it is at that moment.
 */
export interface Computer extends Omit<ComputerFacts, 'online' | 'workspace'> {
  readonly power: Power;
  readonly home: Pick<HomeAddress, 'origin'>;
  readonly workspace: () => string;
  /** The engine as the server reaches it. */
  readonly tunnel: Peer;
  readonly direct: Pick<DirectLines, 'offer'>;
}

interface CloudServerOptions {
  readonly clock: Clock;
  readonly parcels: Parcels;
  readonly heavyPool: Pick<HeavyPool, 'routes'>;
  readonly account: Pick<AccountService, 'personOf'>;
  readonly computers: readonly Computer[];
}

/** What never passes through the cloud: files, the market, and what mini apps ask of the computer. */
const directOnly =
  /^\w+ .*\/agent\/(asset\/|ext\/market\/|ext\/[^/]+\/run$|diag\/m)|^(POST|PUT) .*\/agent\/sysapp\/|^GET .*\/agent\/sysapp\/(?!model-selection)/;

export function createCloudServer({ clock, parcels, heavyPool, account, computers }: CloudServerOptions): Peer {
  // A computer that is off was last seen 93,600 seconds ago, which is 26 hours, counted back from
  // the time of asking; it does not remember when it was really turned off.
  const record = ({ id, name, platform, power, workspace, agentVersion, home }: Computer) => ({
    device_id: id,
    name,
    platform,
    status: power.on ? 'online' : 'offline',
    workspace_path: workspace(),
    last_seen_at: Math.floor(clock.wall() / 1000) - (power.on ? 0 : 93_600),
    capabilities: ['sessions', 'mini-apps', 'lan-direct'],
    agent_version: agentVersion,
    pc_base_url: home.origin,
  });

  // A computer of somebody else gets the same 404 as an id that does not exist, so the answer does
  // not tell a stranger that it is there.
  const owned = (call: Call): Computer => {
    const person = account.personOf(call);
    const found = computers.find(({ id, ownerId }) => id === call.params['id'] && ownerId === person.id);
    if (found === undefined) throw new Refusal(json({ error: 'device_not_found', message: 'No such computer.' }, 404));
    return found;
  };
  // Ownership is settled before power: only the owner can learn from a 503 that the computer is
  // off.
  const online = (call: Call): Computer => {
    const found = owned(call);
    if (!found.power.on) throw new Refusal(json({ error: 'device_offline', message: 'The computer is offline.' }, 503));
    return found;
  };

  // Paths meant for a direct line are refused before the computer is looked up, so they get this
  // 404 whether it is on or off. The URL is copied first, because its path is rewritten below and
  // the call must keep its own.
  const throughTunnel = (call: Call) => {
    const url = new URL(call.url);
    if (directOnly.test(`${call.method} ${url.pathname}`))
      throw new Refusal(json({ error: { code: 'mobile.route_not_allowed', message: 'Only on a direct line.' } }, 404));
    // Only what stands before the first "/agent/" is cut off; joining the rest again keeps later
    // ones. "/api/v1/mobile/devices/pc-studio/agent/a/agent/b" becomes "/agent/a/agent/b", and the
    // query stays as it was.
    url.pathname = `/agent/${url.pathname.split('/agent/').slice(1).join('/agent/')}`;
    return online(call).tunnel({ method: call.method, url, headers: call.headers, body: call.body, signal: call.signal });
  };

  return routes({
    'GET /api/v1/mobile/devices': (call) => {
      const person = account.personOf(call);
      return json({ devices: computers.filter(({ ownerId }) => ownerId === person.id).map(record) });
    },
    'POST /api/v1/mobile/devices/:id/connect': (call) => {
      const computer = online(call);
      return json({ device: record(computer), path: { directory: computer.workspace() }, workspace_path: computer.workspace() });
    },
    'POST /api/v1/mobile/devices/:id/staging': (call) => {
      const { id } = online(call);
      const { body: bytes, headers } = call;
      // Exactly 200,000 bytes still pass; one more is refused, and nothing is kept.
      if (bytes.length > LARGEST_PARCEL) throw new Refusal(json({ error: 'staging_too_large' }, 413));
      const mime = headers['content-type'] ?? '';
      const name = decodeURIComponent(headers['x-staging-name'] ?? '附件');
      return json({ stagingId: parcels.leave(id, { bytes, mime, name }), size: bytes.length, mime });
    },
    ...heavyPool.routes,
    'POST /api/v1/mobile/rtc/turn-credentials': (call) => {
      account.personOf(call);
      return json({ urls: [], username: 'sandbox', credential: 'sandbox', ttl: 600 });
    },
    'POST /api/v1/mobile/devices/:id/rtc/offer': (call) => online(call).direct.offer(call.input),
    'GET /api/v1/mobile/devices/:id/agent/:rest*': throughTunnel,
    'POST /api/v1/mobile/devices/:id/agent/:rest*': throughTunnel,
    'PUT /api/v1/mobile/devices/:id/agent/:rest*': throughTunnel,
    'PATCH /api/v1/mobile/devices/:id/agent/:rest*': throughTunnel,
    'DELETE /api/v1/mobile/devices/:id/agent/:rest*': throughTunnel,
  });
}
