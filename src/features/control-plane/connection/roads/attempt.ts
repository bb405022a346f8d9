import type { Job } from '../../../../../lib/job';
import type { RequestBudget } from '../../../../../lib/request-budget';
import type { PersistedRuntimeConfig } from '../../core/runtime-config';
import type { AttemptPlan } from '../model/attempt-plan';

/** One try to connect. What it has begun goes on after its time until the next try takes its place. */
export interface Attempt extends Job {
  readonly id: number;
  /** Why it is made: one of `RecoveryReason`, or a text of that kind. */
  readonly reason: string;
  readonly plan: AttemptPlan;
  /** Where the computer is looked for. */
  readonly config: PersistedRuntimeConfig;
  readonly budget: RequestBudget;
  /** Aborts when another attempt takes over. */
  readonly signal: AbortSignal;
}
