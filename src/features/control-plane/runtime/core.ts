// What every service of one generation is built from.
import type { Clock } from '../../../../lib/clock';
import type { Job } from '../../../../lib/job';
import type { Command, TransitionResult } from '../../../../lib/transition';
import type { RoadForFiles } from '../connection/model/road-for-files';
import type { RuntimeConfig, RuntimeConfigNormalizer } from '../core/runtime-config';
import type { RuntimeData } from '../core/state';
import type { LogTransportEvent } from '../diagnostics/transport-log';
import type { ActivityGates } from './activity-gates';
import type { Calls } from './calls';
import type { ProcessServices } from './dependencies';
import type { GivenUpBy, Resources } from './given-up';
import type { Release, StartHook } from './lifecycle';
import type { StartStep } from './start-order';
import type { StateDomains } from './state-domains';
import type { StateIdentity } from './state-identity';

export interface SubmitOptions {
  /** What this change means for the work under way: a row of `GIVEN_UP`. */
  readonly givesUp?: GivenUpBy | undefined;
  /** Runs within the commit, before anybody sees the new state. */
  readonly within?: (() => void) | undefined;
}

/** The guard of a read. It ends with the computer, the account and the open session, and when the app goes offline or away. */
export interface Reading extends Job {
  readonly signal: AbortSignal;
}

/** The guard of a file on its way. It ends with the computer, the account, the network and the road, not with the open session. */
interface Carrying extends Reading {
  /** What it goes over, or why it cannot go now. */
  readonly road: RoadForFiles;
}

export interface Core {
  /** The world outside the generation. */
  readonly deps: ProcessServices;
  /** The ways out of the phone. */
  readonly calls: Calls;
  /** Its timers end with the generation. */
  readonly clock: Clock;
  /** Wall time as the computer has it: it dates all that belongs to its sessions. */
  computerNow(): number;
  /** Aborts when the generation ends. */
  readonly signal: AbortSignal;
  readonly log: LogTransportEvent;
  readonly gates: ActivityGates;
  readonly runtimeConfigDefaults: RuntimeConfig;
  readonly normalizeConfig: RuntimeConfigNormalizer;

  readonly domains: StateDomains;
  read(): RuntimeData;
  /** Ends with the generation at the latest. */
  subscribe(listener: (state: RuntimeData, previous: RuntimeData) => void): Release;
  /** The only way to change the state: at most one command for each domain. */
  submit(commands: readonly Command[], options?: SubmitOptions): Promise<TransitionResult>;
  /** Begins a read: `job.take(await …)` after every wait. */
  reading(): Reading;
  /** Begins to carry a file to the computer or from it. */
  captureAssetScope(): Carrying;

  readonly resources: Resources;
  /** Rises with every login and logout: work begun under an older value is dropped. */
  readonly authentication: StateIdentity['authentication'];
  /** Names the chosen computer in every cache; null while none is chosen. */
  cacheOwner(): string | null;
  /** Names the events that the app listens to: those of the chosen computer, in the protocol that it speaks. */
  eventScope(): string;

  readonly active: () => boolean;
  /** The app is in front and the host lets this generation recover connections. */
  readonly canRecover: () => boolean;
  readonly recoveryAllowed: () => boolean;
  readonly hydrationAllowed: () => boolean;

  onStart(step: StartStep, hook: StartHook): void;
  /** Runs when the generation ends. */
  own(cleanup: Release): Release;
}
