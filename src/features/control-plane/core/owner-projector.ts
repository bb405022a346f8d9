// Whose data a state shows, by the key of each kind of owner.
import { deviceChoiceOwner, pcCacheOwner, realtimeScope, workspaceSnapshotOwner } from './owner-keys';
import type { ProtocolProfile } from './owner-keys';
import type { RuntimeConfig } from './runtime-config';

export interface OwnerProjection {
  readonly deviceChoiceOwner: string | null;
  readonly pcCacheOwner: string | null;
  readonly workspaceSnapshotOwner: string | null;
  readonly realtimeScope: string;
}

/** Every change of the store asks, hardly any has new owners: the last answer is kept. */
export function createOwnerProjector() {
  let config: RuntimeConfig | undefined;
  let account: string | null = null;
  let profile: ProtocolProfile = 'mobile-slim';
  let projection: OwnerProjection;
  return (runtimeConfig: RuntimeConfig, accountId: string | null, protocolProfile: ProtocolProfile): OwnerProjection => {
    if (runtimeConfig === config && accountId === account && protocolProfile === profile) return projection;
    [config, account, profile] = [runtimeConfig, accountId, protocolProfile];
    const identity = { ...runtimeConfig, accountId, protocolProfile };
    projection = {
      deviceChoiceOwner: deviceChoiceOwner(identity),
      pcCacheOwner: pcCacheOwner(identity),
      workspaceSnapshotOwner: workspaceSnapshotOwner(identity),
      realtimeScope: realtimeScope(identity),
    };
    return projection;
  };
}
