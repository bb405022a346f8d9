// Everything outside the phone, in one place: account service, cloud server and the engines on the computers.
//
// The same clock, random source and settings build the same world, and the same requests get the same answers.
import type { Clock } from '../lib/clock';
import type { Random } from '../lib/random';
import type { Http } from '../src/platform/http/port';
import type { LinkSockets } from '../src/platform/link-socket/port';
import type { PeerConnections } from '../src/platform/peer-connection/port';
import { createAccountService, type AccountService } from './account/account-service';
import { createLinkLines } from './account/link-lines';
import type { TextMessage } from './account/text-codes';
import { createMarketService, strangersHost } from './apps/market-service';
import type { Answering } from './channel/answering';
import { createDirectLines, type DirectLines } from './channel/direct-lines';
import { createMemoryPeers, type Terrain } from './channel/memory-peers';
import { createCloudServer, type Computer } from './cloud/cloud-server';
import { computersIn, programs, type Generation, type WorldKind } from './cloud/computers';
import { createHeavyPool, type HeavyPool } from './cloud/heavy-pool';
import { createHomeAddress, type HomeAddress } from './cloud/home-address';
import { createParcels } from './cloud/parcels';
import { createPower } from './cloud/power';
import { createDialect, type Dialect } from './dialect/dialect';
import { retold } from './dialect/retold';
import { createEngine, type Engine } from './engine/engine';
import { createOtherDevice, type OtherDevice } from './other-device';
import { createSociety, type Society } from './people/society';
import { theirComputers } from './people/their-computers';
import { createFaults, type Faults } from './wire/faults';
import { createLines, type Lines } from './wire/lines';
import { link } from './wire/link';
import { createMemoryHttp } from './wire/memory-http';
import type { Peer } from './wire/peer';
import { createRequestLog, type Door, type RequestLog } from './wire/request-log';

export interface WorldOptions {
  readonly clock: Clock;
  readonly random: Random;
  /** Where a service or a computer's engine answers. Default: names that only this world knows. */
  readonly originOf?: (name: string) => string;
  /** Default: "small". */
  readonly kind?: WorldKind;
  /** How many small sessions each computer holds besides the told ones. Default: as many as there are different ones. */
  readonly chores?: number;
  /** How much faster than life the assistants work. */
  readonly speed?: number;
  /** How computers answer direct lines. Default: those of `peerConnections`. */
  readonly answering?: Answering;
  /** Hears of every text message with a code. */
  readonly deliver?: (message: TextMessage) => void;
}

export interface World {
  readonly clock: Clock;
  /** The settings that a phone needs to live here. */
  readonly settings: { readonly accountBaseUrl: string; readonly serverBaseUrl: string; readonly marketBaseUrl: string };
  readonly account: AccountService;
  readonly computers: readonly (Computer & {
    readonly engine: Engine;
    readonly home: HomeAddress;
    readonly direct: DirectLines;
    /** What lies between it and the phones of `peerConnections`. */
    readonly terrain: Terrain;
    readonly otherDevice: OtherDevice;
    /** Its program ends, and an older or newer one begins. */
    replaceProgram(generation: Generation): void;
  })[];
  computer(id: string): World['computers'][number];
  /** Who knows whom, and what they send each other. */
  readonly society: Society;
  /** The paid storage at the cloud server. */
  readonly heavyPool: HeavyPool;
  /** The link service's lines, and what a build has to name for it: as shipped none does. */
  readonly linkLines: ReturnType<typeof createLinkLines>;
  readonly linkSockets?: LinkSockets;
  readonly linkSettings?: { readonly linkControl: string; readonly linkUrl: string };
  /** What arrived where. */
  readonly log: RequestLog;
  /** The trouble on the lines. */
  readonly faults: Faults;
  /** Every line between phones and services. */
  readonly lines: Lines;
  /** How fast the assistants work; at 0 they stand still. */
  readonly pace: { speed: number };
  /** How everybody says what is left open. */
  readonly dialect: Dialect;
  /** An HTTP client for phones in this process. */
  readonly http: Http;
  /** Direct lines for them. */
  readonly peerConnections: PeerConnections;
  /** Who answers at an origin. */
  peerAt(origin: string): Peer | undefined;
}

/** The names that `originOf` is asked for. */
export function placesIn(kind: WorldKind = 'small'): readonly string[] {
  const ids = computersIn[kind].map(({ id }) => id);
  return [...services, ...ids, ...ids.map(secondAddressOf)];
}
const secondAddressOf = (id: string) => `${id}-moved`;
const services = ['account', 'server', 'market', 'elsewhere'];
/** Computers answer in the clear at home, services never do. */
const ownOriginOf = (name: string) => (services.includes(name) ? `https://${name}.orvo.test` : `http://${name}.local`);

export function createWorld(options: WorldOptions): World {
  const { clock, random, originOf = ownOriginOf, chores, kind = 'small', deliver = () => undefined } = options;
  const pace = { speed: options.speed ?? 1 };
  const dialect = createDialect();
  const log = createRequestLog(clock);
  const faults = createFaults(random);
  const lines = createLines();
  const door = (peer: Peer, name: Door, computer?: string) => {
    const place = computer === undefined ? { door: name } : { door: name, computer };
    return link(retold(log.keep(peer, place), dialect, name), place, { clock, random, faults, lines });
  };

  const nameOf = (id: number) => account.people.find((person) => person.id === id)?.nickname ?? '';
  const society: Society = createSociety({
    clock,
    random,
    knows: (id) => account.people.some((person) => person.id === id),
    isSignedIn: (id) => account.tokens.isSignedIn(id),
    ...theirComputers(() => computers, nameOf),
  });
  const account: AccountService = createAccountService({ clock, random, dialect, deliver, society });
  const parcels = createParcels(random);
  const heavyPool = createHeavyPool({
    clock,
    random,
    account,
    ownerOf: (id) => computersIn[kind].find((facts) => facts.id === id)?.ownerId,
  });
  const near = createMemoryPeers({ clock, random });
  const computers = computersIn[kind].map((facts) => {
    const engine = createEngine({
      clock,
      random,
      dialect,
      facts,
      people: () => account.people,
      society,
      originOf,
      chores: facts.chores ?? chores,
      speed: () => pace.speed,
      lively: kind === 'demo',
      parcel: (id) => parcels.take(facts.id, id),
      relay: account.relay,
      say(frame) {
        for (const line of direct.open) void line.send(frame);
      },
      collect: (id) => heavyPool.collect(facts.id, id),
      lend: (file, onlyTrial) => heavyPool.lend(facts.id, file, onlyTrial),
    });
    const terrain: Terrain = { route: 'direct', delayMs: [1, 4] };
    const direct: DirectLines = createDirectLines({
      clock,
      answering: options.answering ?? near.answeringIn(terrain),
      peer: door(engine.peer, 'channel', facts.id),
      isRelayed: () => terrain.route === 'relay',
      generation: () => engine.program().generation,
      admits: engine.admits,
    });
    const power = createPower(facts.online, (on) => {
      if (on) society.wake();
      else direct.cut();
    });
    const home = createHomeAddress(
      [originOf(facts.id), originOf(secondAddressOf(facts.id))],
      door(power.feed(engine.lanPeer), 'lan', facts.id),
    );
    return {
      ...facts,
      get generation() {
        return engine.program().generation;
      },
      get agentVersion() {
        return engine.program().agentVersion;
      },
      replaceProgram(generation: Generation) {
        power.turn(false);
        engine.restart({ as: programs[generation] });
        power.turn(true);
      },
      power,
      engine,
      home,
      direct,
      terrain,
      otherDevice: createOtherDevice(engine.peer),
      workspace: engine.workspace,
      tunnel: door(power.feed(engine.peer), 'tunnel', facts.id),
    };
  });
  const linkLines = createLinkLines({
    clock,
    offer: (id, offer) => computers.find((one) => one.id === id)?.direct.offer(offer) ?? Promise.resolve({ status: 404 }),
  });
  const server = createCloudServer({ clock, parcels, heavyPool, account, computers });

  const peers = new Map<string, Peer>([
    [originOf('account'), door(account.peer, 'account')],
    [originOf('server'), door(server, 'server')],
    [originOf('market'), door(createMarketService(account), 'market')],
    [originOf('elsewhere'), door(strangersHost, 'elsewhere')],
    ...computers.flatMap(({ home }) => home.peers),
  ]);
  const peerAt = (origin: string) => peers.get(origin);
  return {
    clock,
    settings: { accountBaseUrl: originOf('account'), serverBaseUrl: originOf('server'), marketBaseUrl: originOf('market') },
    account,
    society,
    heavyPool,
    linkLines,
    computers,
    computer(id) {
      const found = computers.find((known) => known.id === id);
      if (found === undefined) throw new Error(`no computer ${id}`);
      return found;
    },
    log,
    faults,
    lines,
    pace,
    dialect,
    peerAt,
    http: createMemoryHttp(peerAt),
    peerConnections: near.connections,
  };
}
