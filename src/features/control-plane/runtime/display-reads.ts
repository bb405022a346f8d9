// The small documents that screens read, one repository for the life of the app.
import { clock } from '../../../platform/clock';
import { snapshotOwnerFromState } from '../core/snapshot-owner';
import { createDisplayReadRepository } from '../storage/display/display-read-repository';
import { snapshots, transportLog } from './process-services';
import { useOrvoStore } from './store';

export const displayReadRepository = createDisplayReadRepository({
  clock,
  currentOwner: (scope) => snapshotOwnerFromState(useOrvoStore.getState(), scope),
  load: snapshots.loadDisplaySnapshot,
  save: snapshots.saveDisplaySnapshot,
  onError(code) {
    transportLog.logTransportEvent('probe', code, false);
  },
});

useOrvoStore.subscribe((state, previous) => {
  if (state.accountUser !== previous.accountUser || state.runtimeConfig !== previous.runtimeConfig) displayReadRepository.bindOwners();
});
