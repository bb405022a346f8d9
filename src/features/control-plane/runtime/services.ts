// Every service of a generation, in one list. A service takes the core and asks its neighbours when it is called, never while it
// is built.
//
// It waits only for services above it in the list. Those below it are told (`ask.later`): nobody waits for them, and a failure of
// theirs is logged here. So no two services can wait for each other.
import { messageOf } from '../../../../lib/coded-error';
import { createAccount, type Account } from '../account/account';
import { createDeviceChoice, type DeviceChoiceService } from '../account/device-choice';
import { createDeviceRoster, type DeviceRoster } from '../account/device-roster';
import { createPhoneIdentity, type PhoneIdentity } from '../account/phone-identity';
import { createCatalog, type Catalog } from '../catalog/catalog';
import { createComputerSettings, type ComputerSettings } from '../catalog/computer-settings';
import { createHomeModel, type HomeModel } from '../catalog/home-model';
import { createSpeeds, type Speeds } from '../catalog/speeds';
import { createToolGroupStyle, type ToolGroupStyleService } from '../catalog/tool-group-style';
import { createComputer, type Computer } from '../clients/computer';
import { createDirect, type Direct } from '../connection/direct';
import { createLan, type Lan } from '../connection/lan';
import { createLink, type Link } from '../connection/link';
import { createReadiness, type Readiness } from '../connection/readiness';
import { createRecovery, type Recovery } from '../connection/recovery';
import { createRoads, type Roads } from '../connection/roads';
import { createTransportDiagnostics, type TransportDiagnostics } from '../diagnostics/transport-diagnostics';
import { createAnswers, type Answers } from '../prompts/answers';
import { createFirstMessages, type FirstMessages } from '../prompts/first-message';
import { createOutbox, type Outbox } from '../prompts/outbox';
import { createWorkHistory, type WorkHistoryService } from '../prompts/work-history';
import { createPrompts, type Prompts } from '../prompts/prompts';
import { createBootstrap, type Bootstrap } from '../realtime/sync/bootstrap';
import { createCatchUp, type CatchUp } from '../realtime/sync/catch-up';
import { createLedger, type Ledger } from '../realtime/ledger';
import { createStream, type Stream } from '../realtime/stream';
import { createSync, type Sync } from '../realtime/sync/sync';
import { createConversations, type Conversations } from '../sessions/conversations';
import { createSessions, type Sessions } from '../sessions/sessions';
import { createSessionSettings, type SessionSettings } from '../sessions/session-settings';
import { createWorkspaces, type Workspaces } from '../sessions/workspaces';
import { createCheckpoints, type Checkpoints } from '../storage/checkpoints/checkpoints';
import type { Core } from './core';
import type { Hydration } from './hydration';
import { watchPlatform } from './platform-watch';
import { createPreferences, type Preferences } from './preferences';
import { createSavedState } from './saved-state';
import { measureLink } from './measure-link';

export interface Services {
  readonly phone: PhoneIdentity;
  readonly link: Link;
  readonly lan: Lan;
  readonly computer: Computer;
  readonly checkpoints: Checkpoints;
  readonly sessions: Sessions;
  readonly workspaces: Workspaces;
  readonly outbox: Outbox;
  readonly ledger: Ledger;
  readonly stream: Stream;
  readonly bootstrap: Bootstrap;
  readonly catalog: Catalog;
  readonly homeModel: HomeModel;
  readonly speeds: Speeds;
  readonly computerSettings: ComputerSettings;
  readonly sync: Sync;
  readonly conversations: Conversations;
  readonly sessionSettings: SessionSettings;
  readonly catchUp: CatchUp;
  readonly roads: Roads;
  readonly recovery: Recovery;
  readonly direct: Direct;
  readonly readiness: Readiness;
  readonly transport: TransportDiagnostics;
  readonly workHistory: WorkHistoryService;
  readonly toolGroupStyle: ToolGroupStyleService;
  readonly answers: Answers;
  readonly prompts: Prompts;
  readonly firstMessage: FirstMessages;
  readonly roster: DeviceRoster;
  readonly choice: DeviceChoiceService;
  readonly account: Account;
  readonly hydration: Hydration;
  readonly preferences: Preferences;
}

/** The same methods, but nobody hears what comes of them. */
type Later<Of> = {
  readonly [Name in keyof Of]: {
    readonly [Method in keyof Of[Name]]: Of[Name][Method] extends (...args: infer Args) => unknown ? (...args: Args) => void : never;
  };
};

/** What a service may ask: those that it waits for, and those that it only tells. */
export type Ask<Waits extends keyof Services = never, Tells extends keyof Services = never> = Pick<Services, Waits> & {
  readonly later: Pick<Later<Services>, Tells>;
};

type Building = { -readonly [Name in keyof Services]: Services[Name] };

export function createServices(core: Core): Services {
  const services = {} as Building;
  const ask = Object.assign(services, { later: tellLater(core, services) });

  services.phone = createPhoneIdentity(core);
  services.link = createLink(core);
  services.lan = createLan(core, ask);
  services.computer = createComputer(core, ask);
  services.checkpoints = createCheckpoints(core);
  services.sessions = createSessions(core, ask);
  services.workspaces = createWorkspaces(core, ask);
  services.outbox = createOutbox(core);
  services.ledger = createLedger(core, ask);
  services.stream = createStream(core, ask);
  services.bootstrap = createBootstrap(core, ask);
  services.catalog = createCatalog(core, ask);
  services.homeModel = createHomeModel(core, ask);
  services.speeds = createSpeeds(core);
  services.computerSettings = createComputerSettings(ask);
  services.sync = createSync(core, ask);
  services.conversations = createConversations(core, ask);
  services.sessionSettings = createSessionSettings(core, ask);
  services.catchUp = createCatchUp(core, ask);
  services.roads = createRoads(core, ask);
  services.recovery = createRecovery(core, ask);
  services.direct = createDirect(core, ask);
  services.readiness = createReadiness(core, ask);
  services.transport = createTransportDiagnostics(core, ask);
  services.workHistory = createWorkHistory(core, ask);
  services.toolGroupStyle = createToolGroupStyle(core, ask);
  services.answers = createAnswers(core, ask);
  services.prompts = createPrompts(core, ask);
  services.firstMessage = createFirstMessages(core, ask);
  services.roster = createDeviceRoster(core);
  services.choice = createDeviceChoice(core, ask);
  services.account = createAccount(core, ask);
  services.hydration = createSavedState(core, ask);
  services.preferences = createPreferences(core, ask);
  watchPlatform(core, ask);
  measureLink(core, ask);
  return services;
}

/** What screens can ask of the core. */
export const actionsOf = ({
  phone,
  computer,
  workspaces,
  catalog,
  toolGroupStyle,
  homeModel,
  speeds,
  computerSettings,
  sync,
  conversations,
  sessionSettings,
  recovery,
  direct,
  readiness,
  transport,
  workHistory,
  answers: { answerNext: _told, ...answers },
  prompts,
  firstMessage,
  roster,
  choice,
  account,
  hydration,
  preferences,
}: Services) => ({
  ensureQrDeviceIdentity: phone.ensureQrDeviceIdentity,
  listApps: () => computer.read((calls) => calls.listExt()),
  connect: recovery.connect,
  reconcileForegroundTransport: recovery.reconcileForegroundTransport,
  prepareDirectTransport: direct.prepareDirectTransport,
  readinessDiagnostics: readiness.layers,
  probeLatency: transport.probeLatency,
  buildTransportDiagnostics: transport.buildTransportDiagnostics,
  getTransportEvents: transport.getTransportEvents,
  refreshAvailableDevices: roster.refreshAvailableDevices,
  connectToDevice: choice.connectToDevice,
  retryDeviceSelection: choice.retryDeviceSelection,
  sendAccountLoginCode: account.sendAccountLoginCode,
  loginToAccount: account.loginToAccount,
  loginToAccountByCode: account.loginToAccountByCode,
  loginWithQrExchange: account.loginWithQrExchange,
  logoutAccount: account.logoutAccount,
  hydrate: hydration.hydrate,
  setActiveSession: conversations.open,
  refreshConversations: conversations.refreshConversations,
  loadMoreConversations: sync.loadMoreConversations,
  refreshConversation: conversations.refreshConversation,
  loadOlderMessages: conversations.loadOlderMessages,
  loadArchivePage: conversations.loadArchivePage,
  primeSessionFromCache: conversations.primeSessionFromCache,
  ...sessionSettings,
  renameSession: conversations.renameSession,
  deleteSession: conversations.deleteSession,
  patchWorkspaceMeta: workspaces.patchWorkspaceMeta,
  loadWorkspaceView: workspaces.loadWorkspaceView,
  listWorkspaceDirectories: workspaces.listWorkspaceDirectories,
  createWorkspaceDirectory: workspaces.createWorkspaceDirectory,
  selectWorkspaceDirectory: workspaces.selectWorkspaceDirectory,
  probeWorkspaceVcs: workspaces.probeWorkspaceVcs,
  loadAgentCatalog: catalog.loadAgentCatalog,
  followToolGroupStyle: toolGroupStyle.followToolGroupStyle,
  ...homeModel,
  readModelSpeeds: speeds.readModelSpeeds,
  ...computerSettings,
  readWorkHistory: workHistory.readWorkHistory,
  loadWorkHistory: workHistory.loadWorkHistory,
  ...answers,
  ...prompts,
  ...firstMessage,
  ...preferences,
});
export type RuntimeActions = ReturnType<typeof actionsOf>;

export const buildServices = (core: Core): RuntimeActions => actionsOf(createServices(core));

function tellLater({ log, active }: Core, services: Services): Later<Services> {
  const tell = async (name: keyof Services, method: string, args: readonly unknown[]) => {
    try {
      const methods = services[name] as unknown as Readonly<Record<string, (...args: readonly unknown[]) => unknown>> | undefined;
      await methods?.[method]?.(...args);
    } catch (error) {
      if (active()) log('probe', `${name}.${method} 未完成：${messageOf(error)}`, false);
    }
  };
  const methodsOf = (name: keyof Services) =>
    new Proxy(
      {},
      {
        get:
          (_, method: string) =>
          (...args: readonly unknown[]) =>
            void tell(name, method, args),
      },
    );
  return new Proxy({}, { get: (_, name: keyof Services) => methodsOf(name) }) as Later<Services>;
}
