// How the app asks the chosen computer: with the address, the token and the time limit of the moment already in each call.
import type { RequestBudget } from '../../../../lib/request-budget';
import type { RuntimeConfig } from '../core/runtime-config';
import type { PcRuntimeClient } from './pc-runtime-client';

type Addressed<Client> = {
  readonly [Name in keyof Client]: Client[Name] extends (config: RuntimeConfig, token: string, ...args: infer Args) => infer Reply
    ? (...args: Args) => Reply
    : never;
};
export type ComputerCalls = Addressed<PcRuntimeClient>;

/** Waits for a token where there is none yet; fails when no computer is chosen, and with a cancellation when another takes over. */
export interface Computer {
  /** Goes out once more through the tunnel when the local network is lost on the way. */
  read<Reply>(ask: (calls: ComputerCalls) => Promise<Reply>, budget?: RequestBudget): Promise<Reply>;
  /** Goes out once, whatever happens. */
  write<Reply>(ask: (calls: ComputerCalls) => Promise<Reply>, budget?: RequestBudget): Promise<Reply>;
}
