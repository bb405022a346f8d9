// The computer's table of contents: the version of everything that the phone keeps, and a cut through its events.
import type { RequestBudget } from '../../../../lib/request-budget';
import type { MobileBootstrap } from '../../../../shared/agent-contract/mobile-sync/bootstrap';
import type { DataChannelTransport } from '../clients/engine-transports';
import type { PersistedRuntimeConfig } from '../core/runtime-config';

/** A road to the computer that nothing uses yet. */
export type UnprovenRoad =
  | { readonly kind: 'tunnel'; readonly config: PersistedRuntimeConfig; readonly token: string }
  | { readonly kind: 'channel'; readonly transport: DataChannelTransport };

export interface Bootstrap {
  /**
   * The same over a road that is still to prove itself, whatever road is in use. When the computer refuses, it fails with
   * "candidate_bootstrap_http_" and the status.
   */
  prove(road: UnprovenRoad, budget: RequestBudget): Promise<MobileBootstrap | null>;
  /** Null when the computer is too old to have one. */
  read(options?: { readonly force?: boolean; readonly budget?: RequestBudget }): Promise<MobileBootstrap | null>;
  /** The last one, while the reads that it belongs to are the present ones. */
  held(): MobileBootstrap | null;
  invalidate(): void;
}
