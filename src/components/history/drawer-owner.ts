import { ownerOrNull } from '../../features/control-plane/core/snapshot-owner';
import type { RuntimeData } from '../../features/control-plane/core/state';

/** Whose sessions the history shows: the account and the computer, whatever the workspace. Null while one of them is missing. */
export const drawerCacheOwner = ({ accountUser, runtimeConfig }: Pick<RuntimeData, 'accountUser' | 'runtimeConfig'>): string | null =>
  accountUser === null ? null : ownerOrNull({ ...runtimeConfig, accountId: accountUser.id, workspacePath: '' }, 'pc');
