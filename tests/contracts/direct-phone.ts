// The calling phone with direct roads: it gets tickets and opens data channels to the computers of the sandbox.
import type { Clock } from '../../lib/clock';
import { createSeededRandom } from '../../lib/random';
import type { World } from '../../sandbox/world';
import { createLinkRtcProbe, type RtcOutcome } from '../../src/features/control-plane/diagnostics/link-rtc-probe';
import type { CloudAccess } from '../../src/features/control-plane/peers/cloud-access';
import type { SendSignal } from '../../src/features/control-plane/peers/exchange-offer';
import { createLanTickets } from '../../src/features/control-plane/peers/lan-tickets';
import { createOpenChannel } from '../../src/features/control-plane/peers/open-channel';
import { createTurnCredentials } from '../../src/features/control-plane/peers/turn-credentials';
import type { LanSession, TurnSession } from '../../src/features/control-plane/storage/connection-records';
import { memoryDigest } from '../../src/platform/digest/memory';
import type { Http } from '../../src/platform/http/port';
import type { PeerConnections } from '../../src/platform/peer-connection/port';
import { createCallingPhone } from './calling-phone';

interface Surroundings {
  /**
   * Three parts of the world are enough: where its servers are, how to reach them, and how to open
   * peer connections.
   */
  readonly world: Pick<World, 'settings' | 'http' | 'peerConnections'>;
  readonly clock: Clock;
  /** Default: those of the world. */
  readonly http?: Http;
  /**
   * Lets a test put its own connections in place of the world's, for instance ones that fail.
   */
  readonly connections?: PeerConnections;
  /**
   * Left out, it answers null: there is no signal route over an existing link.
   */
  readonly linkSignalRoute?: () => Promise<SendSignal | null>;
}

/**
 * Signs in before it returns, so the caller gets a phone with a valid token and a refresh handler
 * already registered. Nothing is saved yet and no channel is open.
 */
export async function pickUpDirectPhone({
  world,
  clock,
  http = world.http,
  connections = world.peerConnections,
  linkSignalRoute = () => Promise.resolve(null),
}: Surroundings) {
  const phone = createCallingPhone({ http, clock, settings: world.settings });
  // A generator of its own, apart from the one inside the calling phone, so that draws on one side
  // do not shift the numbers on the other.
  const random = createSeededRandom(2);
  const lines: string[] = [];
  const reports: RtcOutcome[] = [];
  // Tickets, credentials and channel all write to the same list, which therefore keeps the order
  // of events across the three.
  const log = (kind: string, detail: string) => lines.push(`${kind} ${detail}`);
  /** What the phone has saved. */
  const saved: { lan: LanSession | null; turn: TurnSession | null } = { lan: null, turn: null };
  // The access token is the one from this sign-in. A later renewal changes the login inside the
  // phone, but not this field.
  const access: CloudAccess = {
    config: phone.config,
    accessToken: await phone.signIn(),
    accountId: '204811',
    phoneId: 'mob_1',
    send: phone.cloud.cloudTransportFetch,
  };
  return {
    ...phone,
    access,
    saved,
    /** The history of the link. */
    lines,
    /** How the attempts to open a channel went. */
    reports,
    tickets: createLanTickets({
      clock,
      log,
      storage: {
        // Reads the saved object anew each time, so a test can put a session there beforehand or
        // set it to null to make the phone forget it.
        loadLanSession: () => Promise.resolve(saved.lan),
        saveLanSession(session) {
          // Keeps the session itself, where the test sees it at once through saved.lan.
          saved.lan = session;
          return Promise.resolve();
        },
      },
    }),
    openChannel: createOpenChannel({
      clock,
      random,
      connections,
      linkSignalRoute,
      log,
      digest: memoryDigest,
      metering: { recordTraffic: () => undefined, reportGiantPayload: () => undefined },
      warn: log.bind(undefined, 'warn'),
      telemetry: {
        // The real probe does the work and only its finish is replaced, to collect the outcome.
        // The replacement has to come after the spread, or the probe's own finish would win.
        linkRtcProbe: (iceMode) => ({
          ...createLinkRtcProbe({ attemptId: 'a1', iceMode, clock, edit: () => undefined, routeFound: () => undefined }),
          finish: (outcome) => reports.push(outcome),
        }),
      },
      turn: createTurnCredentials({
        clock,
        log,
        storage: {
          // The same arrangement as for the LAN session, in a field of its own, so either can be
          // cleared without the other.
          loadTurnSession: () => Promise.resolve(saved.turn),
          saveTurnSession(session) {
            saved.turn = session;
            return Promise.resolve();
          },
        },
      }),
    }),
  };
}
