// The world outside a generation, in groups. Every generation gets a fresh bag. What it registers with somebody, such as the
// way to the computer that calls take, is part of its own bag: a retired generation cannot reach into its successor's.
import type { Clock } from '../../../../lib/clock';
import type { Random } from '../../../../lib/random';
import type { AppConfig } from '../../../platform/app-config/port';
import type { AppState } from '../../../platform/app-state/port';
import type { DeviceIdentity } from '../../../platform/device-identity/port';
import type { NativeProofs } from '../../../platform/native-proofs/port';
import type { NetworkInfo } from '../../../platform/network-info/port';
import type { Diagnostics } from '../diagnostics/create-diagnostics';
import type { TransportLog } from '../diagnostics/transport-log';
import type { Drafts } from '../prompts/drafts/create-drafts';
import type { DisplaySnapshots } from '../storage/display-snapshots';
import type { StorageFacade } from '../storage/storage-facade';
import type { Calls } from './calls';
import type { RuntimeContext } from './context';
import type { StartupTiming } from './startup-timing';
import type { RuntimeActions } from './wires/wire-services';

export interface RuntimePlatform {
  readonly clock: Clock;
  readonly random: Random;
  readonly appConfig: AppConfig;
  readonly appState: AppState;
  readonly networkInfo: NetworkInfo;
  readonly device: DeviceIdentity;
  readonly proofs: NativeProofs | null;
}

export interface RuntimeDeps {
  readonly platform: RuntimePlatform;
  readonly storage: StorageFacade;
  readonly snapshots: DisplaySnapshots;
  readonly drafts: Drafts;
  readonly calls: Calls;
  readonly transportLog: TransportLog;
  readonly diagnostics: Diagnostics;
  readonly timing: StartupTiming;
  /** For developers: what failed without a trace for the user. */
  readonly warn: (text: string, error: unknown) => void;
  /** Builds the services and answers what screens can ask of them. */
  readonly wire: (context: RuntimeContext) => RuntimeActions;
}
