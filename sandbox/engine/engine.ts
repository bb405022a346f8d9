// The program on the computer: it answers the same requests at home, through the tunnel and over a data channel.
import type { Clock } from '../../lib/clock';
import { createSeededRandom, type Random } from '../../lib/random';
import type { Person } from '../account/people';
import type { RelayAllowance } from '../account/relay-allowance';
import { appRoutes } from '../apps/app-routes';
import { createInstalledApps, type InstalledApps } from '../apps/installed';
import { marketRoutes } from '../apps/market-routes';
import { systemApps } from '../apps/system-apps';
import type { ComputerFacts, Program } from '../cloud/computers';
import type { KeptFile } from '../cloud/parcels';
import type { Dialect } from '../dialect/dialect';
import type { Society } from '../people/society';
import type { Peer } from '../wire/peer';
import { json } from '../wire/reply';
import { routes, type Handler } from '../wire/routes';
import { type Assets, createAssets, isOpenAddress } from './assets';
import { createCatalog } from './catalog';
import { createDesk } from './desk';
import { createErrands } from './errands';
import { createEventLog } from './event-log';
import { eventStream } from './event-stream';
import type { EngineFacts } from './facts';
import { friendsBridge } from './friends-bridge';
import { createMobileSync } from './mobile-sync';
import { pictureOf } from './pictures';
import { projectsOn } from './projects/on-computers';
import { isShowroom } from './projects/showroom';
import { createRelayFiles } from './relay-files';
import { seed } from './seed';
import { createSelfWatch } from './self-watch';
import type { Session } from './sessions/session';
import { createSessionBook, type SessionBook } from './sessions/session-book';
import { sessionFiles } from './sessions/session-files';
import { sessionRoutes } from './sessions/session-routes';
import { needsForm } from './turns/forms';
import { gallery } from './turns/gallery';
import { createInteractions, type Interactions } from './turns/interactions';
import { createLivelyReplies } from './turns/lively-replies';
import { replyTo } from './turns/replies';
import { createTurns, type Turns } from './turns/turns';

export interface Engine {
  program(): Program;
  /** Whoever comes this way has been let in already: the tunnel, the data channel. */
  readonly peer: Peer;
  /** The way in from the home network: it wants a ticket. */
  readonly lanPeer: Peer;
  readonly sessions: SessionBook;
  readonly turns: Turns;
  readonly interactions: Interactions;
  /** The mini apps on this computer. */
  readonly apps: InstalledApps;
  /** Files that phones can ask for. */
  readonly assets: Pick<Assets, 'keep'>;
  workspace(): string;
  /** Does what somebody asks by letter, and answers when that is done. */
  readonly work: (text: string, from: string) => Promise<string>;
  /** Whether a ticket for the home network is good. */
  admits(ticket: string): boolean;
  /**
   * The program ends and starts again: turns are cut off, waiting prompts and tickets are lost, every number begins anew. One that
   * forgets does not know any more which requests it has taken. `as` names the program that begins, if it is another one.
   */
  restart(options?: { readonly forgets?: boolean; readonly as?: Program }): void;
  /** This many events at once: an answer in the newest session that grows letter by letter. */
  murmur(events: number): void;
  /** The diagnostics that a phone has sent last. */
  toldByPhone(): string;
  /** Offers this many models more. */
  crowdModels(count: number): void;
  /** Many timers, or few again. */
  crowdTimers(): void;
  /** Takes back every ticket for the home network. */
  revokeTickets(): void;
}

interface EngineOptions {
  readonly clock: Clock;
  readonly random: Random;
  readonly dialect: Dialect;
  readonly facts: ComputerFacts;
  readonly people: () => readonly Person[];
  readonly society: Society;
  /** Where a service of this world answers. */
  readonly originOf: (name: string) => string;
  /** How many small sessions besides the told ones; undefined for as many as there are different ones. */
  readonly chores: number | undefined;
  /** How much faster than life the assistant works. */
  readonly speed: () => number;
  /** Asks its user something now and then. */
  readonly lively: boolean;
  /** A small file that a phone has left for this computer at the cloud server. */
  readonly parcel: (id: string) => KeptFile | undefined;
  readonly relay: Pick<RelayAllowance, 'reserve' | 'release'>;
  /** Says something unasked on every open channel. */
  readonly say: (frame: Readonly<Record<string, unknown>>) => void;
  /** What a phone has left for it in the paid pool. */
  readonly collect: (transferId: string) => KeptFile | undefined;
  /** Leaves a file there for the phone; fails when the user's balance does not cover it. Answers the transfer's id. */
  readonly lend: (file: KeptFile, onlyTrial: boolean) => string;
}

const TICKET_SECONDS = 86_400;

export function createEngine({
  clock: trueClock,
  random,
  dialect,
  facts,
  people,
  society,
  originOf,
  chores,
  speed,
  lively,
  parcel,
  collect,
  lend,
  relay,
  say,
}: EngineOptions): Engine {
  const { id, platform } = facts;
  const clock: Clock = { ...trueClock, wall: () => dialect.or('clocks', trueClock.wall(), (at) => at - 60_000) };
  let program: Program = facts;
  // The past is the same in every run, so that a phone finds its sessions again; what happens now is new.
  let chance: Random = createSeededRandom(id.length * 31 + id.charCodeAt(4));
  let past: number | undefined = clock.wall();
  const makeId = (prefix: string) => {
    const name = Math.floor(chance() * 36 ** 8)
      .toString(36)
      .padStart(8, '0');
    return dialect.or('ids', `${prefix}_${name}`, () => `${prefix}/${name.slice(0, 4)}:${name.slice(4)}+%`);
  };
  const now = () => past ?? clock.wall();

  const newLog = () => {
    const boot = `${id}-${Math.floor(random() * 36 ** 6).toString(36)}`;
    return createEventLog(
      dialect.or('ids', boot, () => `${boot}/:+%`),
      now,
    );
  };
  let log = newLog();
  const followed = { modern: ['views'], middle: ['views', 'messages'], old: ['messages'] };
  const heard: typeof log.append = (event, sessionId) => {
    if (past !== undefined || (event.only !== undefined && !followed[program.generation].includes(event.only))) return log.head;
    dialect.or('kinds', undefined, () => log.append({ type: 'session.mused', data: { status: 'idle', text: '…' } }, sessionId));
    return log.append(event, sessionId);
  };

  const book = createSessionBook({ log: () => ({ append: heard }), now });
  const interactions = createInteractions({ emit: book.emit, makeId });
  const assets = createAssets({ clock, dialect, makeId, parcel, collect });
  const relayFiles = createRelayFiles({ random, relay, say, stage: assets.stage });
  const picture = (name: string) => {
    const { record, file } = pictureOf(name);
    assets.keep(file);
    return record;
  };
  const reply = lively ? createLivelyReplies() : replyTo;
  const scriptFor = (prompt: string, session: Session) =>
    (isShowroom(session) ? gallery : reply(prompt)).filter((step) => program.generation !== 'old' || !needsForm(step));
  const lastingId = (streamed: string) => dialect.or('answers', makeId('a'), () => streamed);
  const turns = createTurns({ clock, book, interactions, makeId, lastingId, picture, scriptFor, speed });
  const apps = createInstalledApps({ clock, emit: book.emit });
  const catalog = createCatalog({ clock, now, makeId, emit: book.emit });
  const projects = projectsOn(id);
  const desk = createDesk({ platform, projects: projects.map(({ path }) => path), now, emit: book.emit });
  const everything = (): EngineFacts => ({
    sessions: book.all(),
    permissions: interactions.permissions(),
    questions: interactions.questions(),
    workspace: desk.workspace(),
    models: catalog.models(),
    providers: catalog.providers(),
    defaults: catalog.defaults(),
  });
  const sync = createMobileSync({ dialect, facts: everything, log: () => log, now, hasGlobalAux: () => program.agentVersion >= '4.12' });

  const setTime = (at: number) => {
    past = at;
  };
  const open = seed({ book, interactions, makeId, picture, projects, chores, setTime, now: clock.wall() });
  past = undefined;
  chance = random;
  for (const { sessionId, turn, pause } of open) turns.resume(sessionId, turn, pause);

  const tickets = new Map<string, number>();
  const admits = (ticket: string) => (tickets.get(ticket) ?? 0) > clock.wall();
  const issueTicket = () => {
    const ticket = makeId(`lan.${id}`);
    tickets.set(ticket, clock.wall() + TICKET_SECONDS * 1000);
    return json({ access_token: ticket, expires_in: TICKET_SECONDS });
  };

  /** A modern engine answers some addresses in a second way, for phones that sync. */
  const orSync = (path: string, profile: string, read: (query: URLSearchParams) => unknown): Readonly<Record<string, Handler>> => {
    const older = catalog.routes[path];
    return {
      [path]: (call) =>
        older === undefined || (program.generation === 'modern' && call.url.searchParams.get('profile') === profile)
          ? json(read(call.url.searchParams))
          : older(call),
    };
  };

  /** Which session each request for one has made. */
  const created = new Map<string, string>();
  const workspace = () => desk.workspace().current;
  /** What the oldest engines have not learnt yet. */
  const newer = () => ({
    ...systemApps({ book, turns, now, makeId, workspace, clock, apps, owner: facts.ownerId, cards: society.cards }),
    ...friendsBridge({ dialect, facts, people, society, now, makeId }),
  });

  const selfWatch = createSelfWatch(clock);
  const events = (url: URL, signal: AbortSignal) => {
    const beats = dialect.or('beats', {}, () => ({ beatMs: 30_000 }));
    const onGreeted = () => {
      for (const { id: sessionId, items } of book.all()) {
        const last = items.at(-1);
        if (last?.streaming !== true) continue;
        dialect.or('joining', undefined, () => heard({ type: 'message.start', only: 'messages', data: last.message }, sessionId));
      }
    };
    const { body, ...reply } = eventStream({ clock, ...beats, log, query: url.searchParams, signal, onGreeted });
    return { ...reply, body: selfWatch.counted(body) };
  };
  const market = marketRoutes({ apps, userId: String(facts.ownerId), originOf });
  const serve = ({ generation, agentVersion }: Program) =>
    routes({
      'GET /agent/health': ({ url }) => json({ ok: true, version: agentVersion, lan_addr: url.origin }),
      'POST /agent/auth/lan/ticket': issueTicket,
      'POST /agent/auth/lan/renew': issueTicket,
      'POST /agent/auth/lan/handover': ({ input }) => json({ generation: input['generation'], cursor: input['cursor'] }),
      'GET /agent/events': ({ url, signal }) => events(url, signal),
      ...sessionRoutes({
        dialect,
        book,
        turns,
        interactions,
        sync,
        assets,
        created,
        generation,
        boot: () => log.boot,
        now,
        makeId,
        workspace,
      }),
      ...desk.routes,
      ...selfWatch.routes,
      ...(generation === 'old' ? {} : newer()),
      ...assets.routes,
      ...(generation === 'modern' ? { ...relayFiles.routes, ...sessionFiles(assets, lend, relayFiles.push) } : {}),
      ...market,
      ...appRoutes({ clock, apps, relays: generation === 'modern' }),
      ...catalog.routes,
      ...orSync('GET /agent/settings', 'mobile-bootstrap-v1', sync.bootstrap),
      ...orSync('GET /agent/models', 'mobile-catalog-v1', sync.models),
      ...orSync('GET /agent/providers', 'mobile-catalog-v1', sync.providers),
    });

  let answer = serve(program);
  const peer = selfWatch.watch((request) => answer(request));

  return {
    program: () => program,
    peer,
    sessions: book,
    turns,
    interactions,
    apps,
    assets,
    workspace,
    work: createErrands({ clock, book, turns, makeId, workspace }),
    admits,
    lanPeer: (request) => {
      const ticket = (request.headers['authorization'] ?? '').replace(/^Bearer /, '');
      const { pathname } = request.url;
      return pathname !== '/agent/health' && !isOpenAddress(pathname) && !admits(ticket)
        ? Promise.resolve(json({ error: 'ticket_invalid' }, 401))
        : peer(request);
    },
    restart({ forgets = false, as } = {}) {
      turns.halt();
      if (as !== undefined) answer = serve((program = as));
      if (dialect.or('memory', forgets, () => true)) {
        created.clear();
        assets.forgetStaged();
        book.forgetReceipts();
      }
      tickets.clear();
      log.end();
      log = newLog();
      book.renumber();
      sync.forget();
    },
    crowdTimers: desk.crowdTimers,
    crowdModels: catalog.crowd,
    toldByPhone: selfWatch.told,
    murmur(events) {
      const [newest] = book.all();
      if (newest === undefined) return;
      const pen = book.pen(newest.id);
      const id = makeId('a');
      pen.addMessage({ id, sessionId: newest.id, role: 'assistant', createdAt: pen.now(), parts: [] }, true);
      for (let said = 2; said < events; said++) pen.stream(id, 'p_0', 'text', '嗯');
      pen.finishMessage(id, {});
    },
    revokeTickets() {
      tickets.clear();
    },
  };
}
