import { pcCacheOwner } from '../../features/control-plane/core/owner-keys';
import { identityOf, type SignedInState } from '../../features/control-plane/core/snapshot-owner';

/** Names the computer, whatever it works on: what belongs to it is drawn under this key. */
export const chosenComputerOf = (state: SignedInState): string | null => pcCacheOwner(identityOf(state));
