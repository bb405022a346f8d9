// The world outside the generations, in groups. It outlasts all of them.
import type { Clock } from '../../../../lib/clock';
import type { Listeners } from '../../../../lib/listeners';
import type { Random } from '../../../../lib/random';
import type { AppConfig } from '../../../platform/app-config/port';
import type { AppState } from '../../../platform/app-state/port';
import type { Cipher } from '../../../platform/cipher/port';
import type { Clipboard } from '../../../platform/clipboard/port';
import type { ContentCache } from '../../../platform/content-cache/port';
import type { DeviceIdentity } from '../../../platform/device-identity/port';
import type { ShowDialog } from '../../../platform/dialog/port';
import type { Digest } from '../../../platform/digest/port';
import type { FileTransfers } from '../../../platform/file-transfers/port';
import type { Files } from '../../../platform/files/port';
import type { Http } from '../../../platform/http/port';
import type { LargeFiles } from '../../../platform/large-files/port';
import type { LinkSockets } from '../../../platform/link-socket/port';
import type { Links } from '../../../platform/links/port';
import type { NativeProofs } from '../../../platform/native-proofs/port';
import type { NetworkInfo } from '../../../platform/network-info/port';
import type { PeerConnections } from '../../../platform/peer-connection/port';
import type { Pickers } from '../../../platform/pickers/port';
import type { Recorder } from '../../../platform/recorder/port';
import type { Sharing } from '../../../platform/sharing/port';
import type { Sites } from '../../../platform/sites/port';
import type { AppViews } from '../../app-shell/app-view-pool';
import type { NotificationTones } from '../../app-shell/notification-tones';
import type { JobList } from '../../heavy-pool/job-list';
import type { RequestIds } from '../../heavy-pool/request-ids';
import type { SharedFiles } from '../../share-intake/shared-files';
import type { Shelf } from '../assets/shelf';
import type { CloudChatClient } from '../cloud-chat/client';
import type { SnapshotOwnerKind } from '../core/snapshot-owner';
import type { Diagnostics } from '../diagnostics/create-diagnostics';
import type { TransportLog } from '../diagnostics/transport-log';
import type { LanTickets } from '../peers/lan-tickets';
import type { TurnCredentialsCache } from '../peers/turn-credentials';
import type { Drafts } from '../prompts/drafts/create-drafts';
import type { SnapshotCheckpointStore } from '../storage/snapshots/snapshot-checkpoint-store';
import type { StorageFacade } from '../storage/storage-facade';
import type { StartupTiming } from './startup-timing';

interface RuntimePlatform {
  readonly clock: Clock;
  readonly random: Random;
  readonly http: Http;
  readonly appConfig: AppConfig;
  readonly appState: AppState;
  readonly networkInfo: NetworkInfo;
  readonly peerConnections: PeerConnections;
  readonly device: DeviceIdentity;
  readonly digest: Digest;
  readonly files: Files;
  readonly takeTurn: ContentCache['takeTurn'];
  readonly sites: Sites;
  readonly proofs: NativeProofs | null;
  readonly largeFiles: LargeFiles;
  readonly fileTransfers: FileTransfers;
  // What the pages of mini apps may have the phone do.
  readonly pickers: Pickers;
  readonly recorder: Recorder;
  readonly links: Links;
  readonly clipboard: Clipboard;
  readonly sharing: Sharing;
  readonly cipher: Cipher;
  readonly showDialog: ShowDialog;
  readonly linkSockets: LinkSockets;
}

/** All documents of a domain, or one of them. */
interface SavedDocuments {
  readonly scope: SnapshotOwnerKind;
  readonly domain: string;
  readonly key?: string;
}

export interface ProcessServices {
  readonly platform: RuntimePlatform;
  readonly storage: StorageFacade;
  readonly snapshots: SnapshotCheckpointStore;
  readonly drafts: Drafts;
  /** What other apps have handed over, until it lies in a draft. */
  readonly sharedFiles: SharedFiles;
  /** The computers' files on the phone. */
  readonly shelf: Shelf;
  /** Uploads to the paid pool, and the names of requests that cost money. */
  readonly heavyJobs: JobList;
  readonly heavyRequests: RequestIds;
  readonly lanTickets: LanTickets;
  readonly turnCredentials: TurnCredentialsCache;
  readonly transportLog: TransportLog;
  readonly diagnostics: Diagnostics;
  readonly timing: StartupTiming;
  readonly notifications: NotificationTones;
  /** Which mini apps are alive, and which of them is in front. */
  readonly appViews: AppViews;
  /** Null in a build that names no cloud to talk to. */
  readonly cloudChat: CloudChatClient | null;
  /** A service tells which of the documents that pages keep it has made old. */
  readonly outdated: Listeners<SavedDocuments>;
  /** For developers: what failed without a trace for the user. */
  readonly warn: (text: string, ...details: readonly unknown[]) => void;
}
