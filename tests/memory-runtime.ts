// The world around a runtime, in memory: saved values lie in two maps that a later process may take over.
import { present } from '../lib/json';
import { createListeners } from '../lib/listeners';
import { createManualClock, type ManualClock } from '../lib/manual-clock';
import { createSeededRandom } from '../lib/random';
import { createAppViews } from '../src/features/app-shell/app-view-pool';
import { createNotificationTones } from '../src/features/app-shell/notification-tones';
import { createShelf } from '../src/features/control-plane/assets/shelf';
import { createDiagnostics } from '../src/features/control-plane/diagnostics/create-diagnostics';
import { createTransportLog } from '../src/features/control-plane/diagnostics/transport-log';
import { createLanTickets } from '../src/features/control-plane/peers/lan-tickets';
import { createTurnCredentials } from '../src/features/control-plane/peers/turn-credentials';
import { createDrafts } from '../src/features/control-plane/prompts/drafts/create-drafts';
import type { ProcessServices } from '../src/features/control-plane/runtime/dependencies';
import { createDisplaySnapshots } from '../src/features/control-plane/storage/display-snapshots';
import { createStorageFacade } from '../src/features/control-plane/storage/storage-facade';
import { createJobList } from '../src/features/heavy-pool/job-list';
import { createRequestIds } from '../src/features/heavy-pool/request-ids';
import { createSharedFiles } from '../src/features/share-intake/shared-files';
import { createMemoryAppConfig } from '../src/platform/app-config/memory';
import type { AppConfig } from '../src/platform/app-config/port';
import { createMemoryAppState } from '../src/platform/app-state/memory';
import type { AppState } from '../src/platform/app-state/port';
import { createMemoryContentCache } from '../src/platform/content-cache/memory';
import type { ContentCache } from '../src/platform/content-cache/port';
import { createMemoryDeviceIdentity } from '../src/platform/device-identity/memory';
import type { DialogRequest } from '../src/platform/dialog/port';
import { memoryDigest } from '../src/platform/digest/memory';
import { createMemoryTransfers } from '../src/platform/file-transfers/memory';
import type { FileEntries } from '../src/platform/files/file-tree';
import { createMemoryFiles } from '../src/platform/files/memory';
import type { Files } from '../src/platform/files/port';
import { createMemoryHttp } from '../src/platform/http/memory';
import type { Http } from '../src/platform/http/port';
import { createMemoryLargeFiles } from '../src/platform/large-files/memory';
import type { LinkSockets } from '../src/platform/link-socket/port';
import { createMemoryNetworkInfo } from '../src/platform/network-info/memory';
import type { NetworkInfo } from '../src/platform/network-info/port';
import type { OtherPages } from '../src/platform/other-pages/port';
import type { PeerConnections } from '../src/platform/peer-connection/port';
import { createMemoryPickers } from '../src/platform/pickers/memory';
import type { ReceivedFiles } from '../src/platform/received-files/port';
import { createMemoryRecorder } from '../src/platform/recorder/memory';
import { createMemorySecureStore } from '../src/platform/secure-store/memory';
import type { HandedFile } from '../src/platform/sharing/port';
import { createMemorySites } from '../src/platform/sites/memory';
import type { StorageProcess } from '../src/platform/storage-faults';
import { memoryCipher } from './memory-cipher';

/**
 * What a test holds of one runtime: the services to start it with, and the handles to move its
 * time and see what it did. The handles are the very objects that the services use, so a change on
 * either side shows on the other. Passing `saved` to the next call carries the secure store over;
 * the texts of the content cache are not returned, so a test that wants to keep them must supply
 * its own map.
 */
export interface MemoryRuntime {
  readonly deps: ProcessServices;
  readonly clock: ManualClock;
  /** What the secure store holds. */
  readonly saved: Map<string, string>;
  readonly files: Files;
  readonly sites: ReturnType<typeof createMemorySites>;
  /** What the phone did for the pages of mini apps, and what its user picks next. */
  readonly hands: {
    readonly opened: string[];
    readonly copied: string[];
    readonly shared: HandedFile[];
    /** What it asked or told its user in front of everything. */
    readonly told: DialogRequest[];
    readonly taken: ReturnType<typeof createMemoryPickers>['taken'];
  };
}

/** What several runtimes can share: the time, the services outside, and what the phone has kept. */
export interface Surroundings {
  /**
   * Sharing one clock keeps several runtimes at the same moment. It also seeds the random names:
   * two runtimes made at the same wall time from fresh clocks or a shared one start from the same
   * seed.
   */
  readonly clock?: ManualClock;
  readonly http?: Http;
  readonly settings?: Partial<AppConfig>;
  /** What the content cache holds. */
  readonly texts?: Map<string, string>;
  readonly files?: FileEntries;
  readonly appState?: AppState;
  readonly peerConnections?: PeerConnections;
  readonly networkInfo?: NetworkInfo;
  /** What other apps hand over. */
  readonly received?: ReceivedFiles;
  readonly linkSockets?: LinkSockets;
  /** Of a browser, whose pages take turns. */
  readonly pages?: OtherPages;
  readonly takeTurn?: ContentCache['takeTurn'];
  /** Decides which calls on storage fail. */
  readonly process?: StorageProcess;
}

/**
 * Throws instead of answering with an error status, so a test that prepared no server sees a
 * network that is down.
 */
const nobodyAnswers = createMemoryHttp(() => {
  throw new TypeError('network request failed');
});
const nothingReceived: ReceivedFiles = { isWaiting: () => false, take: () => Promise.resolve([]), clear: () => undefined };
/**
 * Rejects instead of throwing, so the failure reaches the caller through the promise, as a real
 * attempt's would.
 */
const noPeers: PeerConnections = { create: () => Promise.reject(new Error('nobody to call')) };
const noServices = { accountBaseUrl: 'https://account.test', serverBaseUrl: 'https://server.test' };

/**
 * Builds the services from the bottom up: stores first, then the platform, then the parts that
 * need both. The defaults are made anew on each call, so runtimes share nothing but what a test
 * hands to both. Settings are not merged: a test that gives some replaces both default addresses.
 */
export function createMemoryRuntime(
  saved = new Map<string, string>(),
  changes: Partial<ProcessServices> = {},
  {
    clock = createManualClock(),
    http = nobodyAnswers,
    settings = noServices,
    texts,
    files,
    appState = createMemoryAppState(),
    peerConnections = noPeers,
    networkInfo = createMemoryNetworkInfo(),
    process,
    received = nothingReceived,
    linkSockets = null,
    pages,
    takeTurn,
  }: Surroundings = {},
): MemoryRuntime {
  // A later start draws other names.
  const random = createSeededRandom(clock.wall());
  // One object for the diagnostics and for `deps`, so that times noted through one are seen by the
  // other.
  const timing = {};
  const sites = createMemorySites();
  // Spread last, so a `takeTurn` from the surroundings replaces the cache's own. The platform
  // below takes it from here, which keeps both on the same turns.
  const contentCache = { ...createMemoryContentCache(texts, process), ...present({ takeTurn }) };
  // The single set of files behind storage, large files, pickers, recorder, shared files and
  // shelf. A second set would hide from one what another has written.
  const savedFiles = createMemoryFiles(files, process);
  const storage = createStorageFacade({
    secureStore: createMemorySecureStore(saved, process),
    contentCache,
    files: savedFiles,
    clock,
  });
  const largeFiles = createMemoryLargeFiles(savedFiles, memoryDigest);
  const { pickers, taken } = createMemoryPickers(savedFiles);
  // The platform below pushes into these same lists, and the test reads them from the result.
  // `taken` comes from the pickers.
  const hands = { opened: [] as string[], copied: [] as string[], shared: [] as HandedFile[], told: [] as DialogRequest[], taken };
  // Makes a function that notes its argument in the given list and then resolves. The note is made
  // during the call, so a test finds it without waiting for the promise.
  const keep =
    <One>(list: One[]) =>
    (one: One) => {
      list.push(one);
      return Promise.resolve();
    };
  const platform = {
    clock,
    random,
    http,
    digest: memoryDigest,
    appConfig: createMemoryAppConfig(settings),
    appState,
    peerConnections,
    networkInfo,
    device: createMemoryDeviceIdentity(),
    files: savedFiles,
    takeTurn: contentCache.takeTurn,
    sites,
    proofs: null,
    largeFiles,
    fileTransfers: createMemoryTransfers(http, largeFiles),
    pickers,
    recorder: createMemoryRecorder(savedFiles),
    links: { open: keep(hands.opened) },
    clipboard: { setText: keep(hands.copied) },
    sharing: { isAvailable: () => Promise.resolve(true), share: keep(hands.shared) },
    cipher: memoryCipher,
    linkSockets,
    // Only notes the request; no button is pressed. A test that needs an answer has to take the
    // request from `told` and act on it.
    showDialog: (request: DialogRequest) => void hands.told.push(request),
  };
  // Loads and saves through `storage`, so it comes after it. The ticket makers and the diagnostics
  // write to this one log, which is also the one in `deps`.
  const transportLog = createTransportLog({ clock, load: storage.loadTransportEvents, save: storage.saveTransportEvents });
  const tickets = { clock, storage, log: transportLog.logTransportEvent };
  const diagnostics = createDiagnostics({
    ...platform,
    timing,
    log: transportLog.logTransportEvent,
  });
  // Shared with the intake of files below, so what another app hands over can reach the same
  // drafts that the composer sees.
  const drafts = createDrafts({
    contentCache,
    files: largeFiles,
    loadOutbox: storage.loadOutbox,
    clock,
    random,
    ...present({ pages }),
  });
  // `changes` comes last and replaces whole services, but just in this object: parts built earlier
  // keep what they were given. A test that swaps `storage`, for example, still has drafts that
  // load their outbox from the first one. The notification tones have a secure store of their own
  // over the same `saved` map, made without `process`, so the faults that a test arranges there
  // don't touch them.
  const deps: ProcessServices = {
    platform,
    storage,
    snapshots: createDisplaySnapshots({ contentCache, clock, random, nativeProofs: null, buildStamp: 'test' }),
    drafts,
    sharedFiles: createSharedFiles({ received, files: savedFiles, largeFiles, drafts }),
    shelf: createShelf({ files: savedFiles, largeFiles, clock }),
    heavyJobs: createJobList({ contentCache, largeFiles, clock }),
    heavyRequests: createRequestIds({ contentCache, clock, random }),
    lanTickets: createLanTickets(tickets),
    turnCredentials: createTurnCredentials(tickets),
    transportLog,
    diagnostics,
    timing,
    notifications: createNotificationTones({
      store: createMemorySecureStore(saved),
      clock,
      sound: { play: () => Promise.resolve() },
      haptics: { success: () => Promise.resolve() },
    }),
    appViews: createAppViews(),
    cloudChat: null,
    outdated: createListeners(),
    warn: () => undefined,
    ...changes,
  };
  // `saved` is the caller's own map if one was given, so values written during the run are there
  // for a later start.
  return { deps, clock, saved, files: savedFiles, sites, hands };
}
