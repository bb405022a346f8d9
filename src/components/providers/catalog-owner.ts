import { snapshotOwnerFromState, type SignedInState } from '../../features/control-plane/core/snapshot-owner';

/** Whose models, accounts and keys are shown: those of one computer, whatever it works on. */
export const catalogOwnerOf = ({ accountUser, runtimeConfig }: SignedInState): string | null =>
  snapshotOwnerFromState({ accountUser, runtimeConfig: { ...runtimeConfig, workspacePath: '' } });
