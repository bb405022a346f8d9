// The whole core of the app, as screens see it, in front of the sandbox. What the phone has kept outlasts each start.
import { present } from '../lib/json';
import { createManualClock, type ManualClock } from '../lib/manual-clock';
import { createSeededRandom } from '../lib/random';
import type { Generation } from '../sandbox/cloud/computers';
import { createWorld, type World } from '../sandbox/world';
import { appViewOwner } from '../src/features/app-shell/app-view-pool';
import { actionsOf } from '../src/features/control-plane/runtime/actions';
import type { ProcessServices } from '../src/features/control-plane/runtime/dependencies';
import { createDefaultRuntimeHost } from '../src/features/control-plane/runtime/host';
import { createServices, type Services } from '../src/features/control-plane/runtime/services';
import { scriptsOfApps } from '../src/features/mini-apps/later-scripts';
import { createMemoryAppState } from '../src/platform/app-state/memory';
import type { AppStateName } from '../src/platform/app-state/port';
import type { FileEntries } from '../src/platform/files/file-tree';
import type { Http } from '../src/platform/http/port';
import { createMemoryNetworkInfo } from '../src/platform/network-info/memory';
import type { StorageProcess } from '../src/platform/storage-faults';
import { createMemoryRuntime, type Surroundings } from './memory-runtime';

// The app loads them after its first screen, which this one has not.
await Promise.all(scriptsOfApps.map(({ load }) => load()));

export interface KeptByPhone {
  /** In the secure store. */
  readonly saved: Map<string, string>;
  /** In the content cache. */
  readonly texts: Map<string, string>;
  readonly files?: FileEntries;
  /** What the next page of a browser shares with the others. */
  readonly newPage?: () => Pick<Surroundings, 'pages' | 'takeTurn'>;
  /** How far its clock is ahead of everybody else's, in milliseconds. The user may set it at any time. */
  ahead?: number;
}

/** An app that has ended asks nobody any more. */
const until = (process: StorageProcess, http: Http): Http => ({
  request: (request) => (process.ended ? new Promise<never>(() => undefined) : http.request(request)),
});

export const newPhone = (): KeptByPhone => ({ saved: new Map(), texts: new Map(), files: new Map() });

/**
 * Starts the app and has it read what was kept. `process` decides which calls on storage fail, `start` whether it begins in front or
 * behind others.
 */
export function startPhone(
  world: Pick<World, 'http' | 'settings' | 'peerConnections'> & Partial<Pick<World, 'linkSockets' | 'linkSettings'>>,
  clock: ManualClock,
  kept = newPhone(),
  process?: StorageProcess,
  changes: Partial<ProcessServices> = {},
  start: AppStateName = 'active',
) {
  const { saved, texts, files: entries } = kept;
  const appState = createMemoryAppState(start);
  const networkInfo = createMemoryNetworkInfo();
  const { peerConnections, linkSockets } = world;
  const http = process === undefined ? world.http : until(process, world.http);
  const settings = { ...world.settings, ...world.linkSettings };
  const place = {
    clock: { ...clock, wall: () => clock.wall() + (kept.ahead ?? 0) },
    ...present({ linkSockets }),
    http,
    settings,
    peerConnections,
    texts,
    ...present({ files: entries }),
    appState,
    networkInfo,
    ...kept.newPage?.(),
  };
  const { deps, files, sites, hands } = createMemoryRuntime(saved, changes, { ...place, ...(process === undefined ? {} : { process }) });
  let services: Services | undefined;
  const host = createDefaultRuntimeHost(deps, {}, (core) => {
    services = createServices(core);
    return actionsOf(services);
  });
  const bindOwner = () => {
    deps.appViews.getState().bindOwner(appViewOwner(host.store.getState()));
  };
  bindOwner();
  host.store.subscribe(bindOwner);
  host.start();
  const state = host.store.getState;
  void state().hydrate();
  /** Lets time pass until the work has ended; its result or its failure. */
  const finish = async <T>(work: Promise<T>): Promise<PromiseSettledResult<T> | undefined> => {
    let outcome: PromiseSettledResult<T> | undefined;
    void Promise.allSettled([work]).then(([result]) => {
      outcome = result;
    });
    for (let waited = 0; outcome === undefined && waited < 60_000; waited += 100) await clock.advance(100);
    return outcome;
  };
  return {
    host,
    state,
    /** Sends the app to the back and to the front. */
    appState,
    networkInfo,
    deps,
    files,
    sites,
    hands,
    /** Those of the present generation. */
    services(): Services {
      if (services === undefined) throw new Error('no generation');
      return services;
    },
    finish,
    /** The same for work that has to succeed: fails as it does. */
    async answer<T>(work: Promise<T>): Promise<T> {
      const result = await finish(work);
      if (result?.status !== 'fulfilled') throw result?.reason ?? new Error('no answer');
      return result.value;
    },
  };
}
export type WholePhone = ReturnType<typeof startPhone>;

interface Home {
  readonly computer?: string;
  readonly user?: string;
  readonly chores?: number;
  /** How new the computer's program is. Default: as it is told. */
  readonly generation?: Generation;
  /** How far the phone's clock is ahead. */
  readonly ahead?: number;
  /** Runs before the phone is there. */
  readonly prepare?: (world: World) => void;
}

/** A phone whose user has signed in and chosen a computer. */
export async function connectedPhone({
  computer: id = 'pc-studio',
  user = '13800138001',
  chores = 0,
  generation,
  ahead = 0,
  prepare,
}: Home = {}) {
  const clock = createManualClock();
  const world = createWorld({ clock, random: createSeededRandom(1), chores });
  if (generation !== undefined) world.computer(id).replaceProgram(generation);
  prepare?.(world);
  const kept = { ...newPhone(), ahead };
  const phone = startPhone(world, clock, kept);
  await phone.finish(phone.state().loginToAccount(user, 'Orvo2027'));
  await phone.finish(phone.state().connectToDevice(id));
  const computer = world.computer(id);
  return {
    clock,
    world,
    phone,
    kept,
    computer,
    /** Sessions that rest, newest first. */
    resting: computer.engine.sessions.all().flatMap((session) => (session.busy ? [] : [session.id])),
    /** As the user does it: it shows, and is read. */
    async open(sessionId: string): Promise<void> {
      await phone.finish(phone.state().setActiveSession(sessionId));
      await phone.finish(phone.state().refreshConversation(sessionId));
    },
  };
}
