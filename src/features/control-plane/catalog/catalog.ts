// The models and providers of the computer.
import type { MobileBootstrap } from '../../../../shared/agent-contract/mobile-sync/bootstrap';

export interface Catalog {
  /** A new table of contents may announce new lists. */
  prime(bootstrap: MobileBootstrap): void;
  /** The computer says that its settings, models or providers have changed. */
  changed(key: string): void;
  /** The link is healthy and idle: what waited for it is written. */
  save(): void;
}
