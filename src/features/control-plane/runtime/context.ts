// What every service of one generation is built from.
import type { Clock } from '../../../../lib/clock';
import type { Command, TransitionResult } from '../../../../lib/transition';
import type { RuntimeConfig, RuntimeConfigNormalizer } from '../core/runtime-config';
import type { RuntimeData } from '../core/state';
import type { StateDomains } from './state-domains';
import type { LogTransportEvent } from '../diagnostics/transport-log';
import type { ActivityGates } from './activity-gates';
import type { RuntimeDeps } from './dependencies';
import type { Release, StartHook } from './lifecycle';
import type { Resources } from './resources';
import type { StartStep } from './start-order';
import type { StateIdentity } from './state-identity';

export interface RuntimeContext {
  /** The world outside the generation. */
  readonly deps: RuntimeDeps;
  /** Its timers end with the generation. */
  readonly clock: Clock;
  /** Aborts when the generation ends. */
  readonly signal: AbortSignal;
  readonly log: LogTransportEvent;
  readonly gates: ActivityGates;
  readonly configDefaults: RuntimeConfig;
  readonly normalizeConfig: RuntimeConfigNormalizer;

  readonly domains: StateDomains;
  read(): RuntimeData;
  /** Ends with the generation at the latest. */
  subscribe(listener: (state: RuntimeData, previous: RuntimeData) => void): Release;
  /** The only way to change the state. `capture` runs within the commit and stops what the change leaves behind. */
  submit(commands: readonly Command[], capture?: () => void): Promise<TransitionResult>;

  readonly resources: Resources;
  /** Rises with every login and logout: work begun under an older value is dropped. */
  readonly authentication: StateIdentity['authentication'];
  /** Names the chosen computer in every cache; null while none is chosen. */
  cacheOwner(): string | null;

  readonly active: () => boolean;
  /** The app is in front and the host lets this generation recover connections. */
  readonly canRecover: () => boolean;
  readonly recoveryAllowed: () => boolean;
  readonly hydrationAllowed: () => boolean;

  onStart(step: StartStep, hook: StartHook): void;
  /** Runs when the generation ends. */
  own(cleanup: Release): Release;
}
