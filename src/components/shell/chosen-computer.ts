import { snapshotOwnerFromState, type SignedInState } from '../../features/control-plane/core/snapshot-owner';

/** Names the computer, whatever it works on: what belongs to it is drawn under this key. */
export const chosenComputerOf = ({ accountUser, runtimeConfig }: SignedInState): string | null =>
  snapshotOwnerFromState({ accountUser, runtimeConfig: { ...runtimeConfig, workspacePath: '' } });
