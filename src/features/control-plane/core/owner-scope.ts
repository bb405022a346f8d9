// Remembers whose data the store shows, so that every change can tell which owners it leaves.
import { deviceChoiceOwner, pcCacheOwner, realtimeScope, workspaceSnapshotOwner } from './owner-keys';
import type { ProtocolProfile, RealtimeIdentity } from './owner-keys';
import type { RuntimeConfig } from './runtime-config';

export interface OwnerProjection {
  readonly deviceChoiceOwner: string | null;
  readonly pcCacheOwner: string | null;
  readonly workspaceSnapshotOwner: string | null;
  readonly realtimeScope: string | null;
}

export const projectOwnerIdentity = (identity: RealtimeIdentity): OwnerProjection => ({
  deviceChoiceOwner: deviceChoiceOwner(identity),
  pcCacheOwner: pcCacheOwner(identity),
  workspaceSnapshotOwner: workspaceSnapshotOwner(identity),
  realtimeScope: realtimeScope(identity),
});

/** Projects a state's owners. Every change of the store asks, hardly any has new ones: the last answer is kept. */
export function createOwnerProjector() {
  let config: RuntimeConfig | undefined;
  let account: string | null = null;
  let profile: ProtocolProfile = 'mobile-slim';
  let projection: OwnerProjection;
  return (runtimeConfig: RuntimeConfig, accountId: string | null, protocolProfile: ProtocolProfile): OwnerProjection => {
    if (runtimeConfig !== config || accountId !== account || protocolProfile !== profile) {
      [config, account, profile] = [runtimeConfig, accountId, protocolProfile];
      projection = projectOwnerIdentity({ ...runtimeConfig, accountId, protocolProfile });
    }
    return projection;
  };
}

export interface PreparedOwnerChange {
  readonly after: OwnerProjection;
  /** How many changes came before it. */
  readonly revision: number;
}

const nobody: OwnerProjection = { deviceChoiceOwner: null, pcCacheOwner: null, workspaceSnapshotOwner: null, realtimeScope: null };

export function createOwnerScope(initial: OwnerProjection = nobody) {
  let lastApplied = initial;
  let revision = 0;
  let generation = 0;

  const scope = {
    peekLastApplied: () => lastApplied,
    /** Rises with every login, logout and end of a runtime; work begun under an older value is dropped. */
    authentication: {
      read: () => generation,
      bump() {
        generation++;
      },
    },
    prepare: (after: OwnerProjection): PreparedOwnerChange => ({ after, revision }),
    isPreparedCurrent: (change: PreparedOwnerChange) => change.revision === revision,
    /** Of several changes prepared on the same owners only the first is accepted. */
    commitPrepared(change: PreparedOwnerChange): boolean {
      if (!scope.isPreparedCurrent(change)) return false;
      lastApplied = change.after;
      revision++;
      return true;
    },
  };
  return scope;
}
export type OwnerScope = ReturnType<typeof createOwnerScope>;
