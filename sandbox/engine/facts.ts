// Everything that a read may ask of an engine, at one moment.
import type { JsonRecord } from '../../lib/json';
import type { MobileDefaults, MobileModelInfo, MobileProviderSummary } from '../../shared/agent-contract/mobile-sync/catalog';
import type { Session } from './sessions/session';

export interface EngineFacts {
  /** Newest first. */
  readonly sessions: readonly Session[];
  readonly permissions: readonly JsonRecord[];
  readonly questions: readonly JsonRecord[];
  readonly workspace: { readonly current: string; readonly recents: readonly string[]; readonly meta: JsonRecord };
  readonly models: readonly MobileModelInfo[];
  readonly providers: readonly MobileProviderSummary[];
  /** The model for new sessions, without the version that belongs to it. */
  readonly defaults: MobileDefaults;
}
