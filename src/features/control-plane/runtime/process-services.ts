// What exists once in the process and outlasts every generation: saved state, snapshots, drafts, the history of the link and whatever
// watches the app at work.
import { createListeners } from '../../../../lib/listeners';
import { appConfig } from '../../../platform/app-config';
import { appState } from '../../../platform/app-state';
import { cipher } from '../../../platform/cipher';
import { clipboard } from '../../../platform/clipboard';
import { clock } from '../../../platform/clock';
import { contentCache } from '../../../platform/content-cache';
import { deviceIdentity } from '../../../platform/device-identity';
import { showDialog } from '../../../platform/dialog';
import { digest } from '../../../platform/digest';
import { fileTransfers } from '../../../platform/file-transfers';
import { files } from '../../../platform/files';
import { haptics } from '../../../platform/haptics';
import { http } from '../../../platform/http';
import { largeFiles } from '../../../platform/large-files';
import { linkSockets } from '../../../platform/link-socket';
import { links } from '../../../platform/links';
import { nativeProofs } from '../../../platform/native-proofs';
import { networkInfo } from '../../../platform/network-info';
import { openPages } from '../../../platform/other-pages';
import { peerConnections } from '../../../platform/peer-connection';
import { pickers } from '../../../platform/pickers';
import { random } from '../../../platform/random';
import { receivedFiles } from '../../../platform/received-files';
import { recorder } from '../../../platform/recorder';
import { secureStore } from '../../../platform/secure-store';
import { sharing } from '../../../platform/sharing';
import { sites } from '../../../platform/sites';
import { sound } from '../../../platform/sound';
import { createAppViews } from '../../app-shell/app-view-pool';
import { createNotificationTones } from '../../app-shell/notification-tones';
import { createJobList } from '../../heavy-pool/job-list';
import { createRequestIds } from '../../heavy-pool/request-ids';
import { createSharedFiles } from '../../share-intake/shared-files';
import { createShelf } from '../assets/shelf';
import { configuredCloudChat } from '../cloud-chat/client';
import { buildStampOf } from '../core/build-stamp';
import { createDiagnostics } from '../diagnostics/create-diagnostics';
import { createTransportLog } from '../diagnostics/transport-log';
import { createLanTickets } from '../peers/lan-tickets';
import { createTurnCredentials } from '../peers/turn-credentials';
import { createDrafts } from '../prompts/drafts/create-drafts';
import { createDisplaySnapshots } from '../storage/display-snapshots';
import { createStorageFacade } from '../storage/storage-facade';
import type { ProcessServices } from './dependencies';
import { startupTiming } from './startup-timing';

export function createProcessServices(): ProcessServices {
  const platform = {
    clock,
    random,
    http,
    appConfig,
    appState,
    networkInfo,
    peerConnections,
    device: deviceIdentity,
    digest,
    files,
    takeTurn: contentCache.takeTurn,
    sites,
    proofs: nativeProofs,
    largeFiles,
    fileTransfers,
    pickers,
    recorder,
    links,
    clipboard,
    sharing,
    cipher,
    showDialog,
    linkSockets,
  };
  const storage = createStorageFacade({ secureStore, contentCache, files, clock });
  const transportLog = createTransportLog({ clock, load: storage.loadTransportEvents, save: storage.saveTransportEvents });
  const tickets = { clock, storage, log: transportLog.logTransportEvent };
  const pages = openPages('orvo.mobile.drafts');
  const drafts = createDrafts({ contentCache, files: largeFiles, loadOutbox: storage.loadOutbox, clock, random, pages });
  return {
    platform,
    storage,
    snapshots: createDisplaySnapshots({ contentCache, clock, random, nativeProofs, buildStamp: buildStampOf(appConfig) }),
    drafts,
    sharedFiles: createSharedFiles({ received: receivedFiles, files, largeFiles, drafts }),
    shelf: createShelf({ files, largeFiles, clock }),
    heavyJobs: createJobList({ contentCache, largeFiles, clock }),
    heavyRequests: createRequestIds({ contentCache, clock, random }),
    lanTickets: createLanTickets(tickets),
    turnCredentials: createTurnCredentials(tickets),
    transportLog,
    diagnostics: createDiagnostics({ ...platform, timing: startupTiming, log: transportLog.logTransportEvent }),
    timing: startupTiming,
    notifications: createNotificationTones({ store: secureStore, sound, haptics, clock }),
    appViews: createAppViews(),
    cloudChat: configuredCloudChat,
    outdated: createListeners(),
    warn(text, ...details) {
      console.warn(text, ...details);
    },
  };
}
