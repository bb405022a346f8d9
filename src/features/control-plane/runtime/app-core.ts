// The core of the app, running. This is all that screens know of it: the state with its actions, the documents that pages read,
// and whoever watches the app at work.
import { appViewOwner, type AppViews } from '../../app-shell/app-view-pool';
import type { NotificationTones } from '../../app-shell/notification-tones';
import type { SharedFiles } from '../../share-intake/shared-files';
import { type AccountDoor, createAccountDoor } from '../account/account-door';
import { snapshotOwnerFromState } from '../core/snapshot-owner';
import type { Diagnostics } from '../diagnostics/create-diagnostics';
import type { Drafts } from '../prompts/drafts/create-drafts';
import { createDisplayReadRepository, type DisplayReadRepository } from '../storage/display/display-read-repository';
import { createLastAnswers, type LastAnswers } from '../storage/display/last-answers';
import type { ProcessServices } from './dependencies';
import { createDefaultRuntimeHost } from './host';
import type { OrvoStore } from './published-state';
import type { StartupTiming } from './startup-timing';

export interface AppCore extends AccountDoor {
  readonly store: OrvoStore;
  /** Settles when the phone's saved state is in the store, or could not be read. */
  readonly hydrated: Promise<void>;
  readonly displayReadRepository: DisplayReadRepository;
  readonly lastAnswers: LastAnswers;
  /** What the user is writing, and the files that belong to it. */
  readonly drafts: Drafts;
  readonly sharedFiles: SharedFiles;
  /** Which mini apps are alive, and which of them is in front. */
  readonly appViews: AppViews;
  /** How the user is called, and the choice of it. */
  readonly notifications: NotificationTones;
  /** This build can talk to an assistant without a computer. */
  readonly hasCloudChat: boolean;
  readonly diagnostics: Diagnostics;
  readonly timing: StartupTiming;
}

/** Begins to read what the phone has saved, and to connect. Called once, by the app's entry. */
export function startAppCore(services: ProcessServices): AppCore {
  const { platform, snapshots, drafts, sharedFiles, appViews, notifications, transportLog, diagnostics, timing } = services;
  const host = createDefaultRuntimeHost(services);
  const { store } = host;
  const displayReadRepository = createDisplayReadRepository({
    clock: platform.clock,
    currentOwner: (scope) => snapshotOwnerFromState(store.getState(), scope),
    load: snapshots.load,
    save: snapshots.save,
    onError(code) {
      transportLog.logTransportEvent('probe', code, false);
    },
  });
  const lastAnswers = createLastAnswers();
  const bindOwners = () => {
    displayReadRepository.bindOwners();
    lastAnswers.bindOwner(`${snapshotOwnerFromState(store.getState(), 'cloud')} ${snapshotOwnerFromState(store.getState())}`);
    appViews.getState().bindOwner(appViewOwner(store.getState()));
  };
  bindOwners();
  store.subscribe((state, previous) => {
    if (state.accountUser !== previous.accountUser || state.runtimeConfig !== previous.runtimeConfig) bindOwners();
  });
  services.outdated.add(({ scope, domain, key }) => {
    displayReadRepository.invalidate(scope, domain, key);
  });
  host.start();
  return {
    store,
    hydrated: store.getState().hydrate(),
    displayReadRepository,
    lastAnswers,
    drafts,
    sharedFiles,
    ...createAccountDoor(host.accountClient, () => store.getState().networkType === 'none'),
    appViews,
    notifications,
    hasCloudChat: services.cloudChat !== null,
    diagnostics,
    timing,
  };
}
