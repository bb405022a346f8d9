import { pcCacheOwner } from '../../features/control-plane/core/owner-keys';
import { identityOf, type SignedInState } from '../../features/control-plane/core/snapshot-owner';

/** Whose sessions the history shows: the account and the computer, whatever the workspace. Null while one of them is missing. */
export const drawerCacheOwner = (state: SignedInState): string | null => pcCacheOwner(identityOf(state));
