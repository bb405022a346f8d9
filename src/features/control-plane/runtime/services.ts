// Every service of a generation, in one list. A service takes the core and asks its neighbours when it is called, never while it
// is built.
//
// It waits only for services above it in the list. Those below it are told (`ask.later`): nobody waits for them, and a failure of
// theirs is logged here. So no two services can wait for each other.
import { messageOf } from '../../../../lib/coded-error';
import { createFriends } from '../../friends/friends';
import { createGrants } from '../../friends/grants';
import { createInvitations } from '../../friends/invitations';
import { createLetters } from '../../friends/letters';
import { createPool } from '../../heavy-pool/pool';
import { createAppIcons } from '../../market/app-icons';
import { createApps } from '../../market/apps';
import { createFavorites } from '../../market/favorites';
import { createAppLinks } from '../../mini-apps/app-links';
import { createAppMail } from '../../mini-apps/app-mail';
import { createAppRecorder } from '../../mini-apps/bridge/app-recorder';
import { createOpenPathInApp } from '../../mini-apps/open-path-in-app';
import { createOpenApps } from '../../mini-apps/open/open-apps';
import { createPackages } from '../../mini-apps/packages';
import { createAccountActions } from '../account/account';
import { createAccountCalls } from '../account/account-calls';
import { createDeviceChoice } from '../account/device-choice';
import { createDeviceRoster } from '../account/device-roster';
import { createPhoneIdentity } from '../account/phone-identity';
import { createRelayQuotaStatus } from '../assets/allowance';
import { createAssetChannel } from '../assets/assets';
import { createAttachments } from '../assets/attachments';
import { createOriginals } from '../assets/originals';
import { createPushedFiles } from '../assets/pushed-files';
import { createCatalogRepository } from '../catalog/catalog';
import { createComputerSettings } from '../catalog/computer-settings';
import { createDefaultModel } from '../catalog/default-model';
import { createWorkspaceHomeDefaults } from '../catalog/home-model';
import { createProviderSettings } from '../catalog/provider-settings';
import { createSpeeds } from '../catalog/speeds';
import { createToolGroupStyle } from '../catalog/tool-group-style';
import { createComputer } from '../clients/computer';
import { createCloudPromptActions } from '../cloud-chat/cloud-chats';
import { watchForComputer } from '../connection/computer-is-back';
import { createDirect } from '../connection/direct';
import { createLan } from '../connection/lan';
import { createLink } from '../connection/link';
import { keepLinkControl } from '../connection/link-control';
import { createReach } from '../connection/reach';
import { createReadinessRuntime } from '../connection/readiness';
import { createRecoveryController } from '../connection/recovery';
import { createRoads } from '../connection/roads/roads';
import { recordAppRequests } from '../diagnostics/record-app-requests';
import { createTransportDiagnostics } from '../diagnostics/transport-diagnostics';
import { createInteractionRuntime } from '../prompts/answers';
import { createFirstMessages } from '../prompts/first-message';
import { createOutbox } from '../prompts/outbox';
import { createPromptActions } from '../prompts/prompts';
import { createWorkHistory } from '../prompts/work-history';
import { createLedger } from '../realtime/ledger';
import { createStream } from '../realtime/stream';
import { createBootstrap } from '../realtime/sync/bootstrap';
import { createCatchUp } from '../realtime/sync/catch-up';
import { createSync } from '../realtime/sync/sync';
import { createConversations } from '../sessions/conversations';
import { createDeletions } from '../sessions/deletions';
import { createPictures } from '../sessions/pictures';
import { createSessionSettings } from '../sessions/session-settings';
import { createSessions } from '../sessions/sessions';
import { createWorkspaceActions } from '../sessions/workspaces';
import { createCheckpointRuntime } from '../storage/checkpoints/checkpoints';
import type { Core } from './core';
import { measureLink } from './measure-link';
import { watchPlatform } from './platform-watch';
import { createUiActions } from './preferences';
import { createSavedState } from './saved-state';

/** In the order in which they are built. */
const creators = {
  phone: createPhoneIdentity,
  link: createLink,
  accountCalls: createAccountCalls,
  reach: createReach,
  lan: createLan,
  computer: createComputer,
  assets: createAssetChannel,
  pool: createPool,
  allowance: createRelayQuotaStatus,
  pushedFiles: createPushedFiles,
  attachments: createAttachments,
  originals: createOriginals,
  pictures: createPictures,
  checkpoints: createCheckpointRuntime,
  sessions: createSessions,
  workspaces: createWorkspaceActions,
  outbox: createOutbox,
  deletions: createDeletions,
  ledger: createLedger,
  stream: createStream,
  bootstrap: createBootstrap,
  catalog: createCatalogRepository,
  defaultModel: createDefaultModel,
  homeModel: createWorkspaceHomeDefaults,
  speeds: createSpeeds,
  packages: createPackages,
  apps: createApps,
  appIcons: createAppIcons,
  favorites: createFavorites,
  computerSettings: createComputerSettings,
  providerSettings: createProviderSettings,
  workHistory: createWorkHistory,
  sync: createSync,
  conversations: createConversations,
  sessionSettings: createSessionSettings,
  catchUp: createCatchUp,
  roads: createRoads,
  recovery: createRecoveryController,
  direct: createDirect,
  readiness: createReadinessRuntime,
  transportDiagnostics: createTransportDiagnostics,
  toolGroupStyle: createToolGroupStyle,
  answers: createInteractionRuntime,
  prompts: createPromptActions,
  firstMessage: createFirstMessages,
  roster: createDeviceRoster,
  choice: createDeviceChoice,
  account: createAccountActions,
  hydration: createSavedState,
  preferences: createUiActions,
  friends: createFriends,
  letters: createLetters,
  grants: createGrants,
  invitations: createInvitations,
  appMail: createAppMail,
  appLinks: createAppLinks,
  appRecorder: createAppRecorder,
  openPathInApp: createOpenPathInApp,
  openApps: createOpenApps,
  cloudChats: createCloudPromptActions,
};

export type Services = { readonly [Name in keyof typeof creators]: ReturnType<(typeof creators)[Name]> };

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

export function createServices(core: Core): Services {
  const services = {} as Services;
  const ask = Object.assign(services, { later: tellLater(core, services) });
  for (const [name, create] of Object.entries<(core: Core, ask: never) => unknown>(creators))
    Object.assign(services, { [name]: create(core, ask as never) });
  watchPlatform(core, ask);
  watchForComputer(core, ask);
  keepLinkControl(core, ask);
  measureLink(core, ask);
  recordAppRequests(core);
  return services;
}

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
