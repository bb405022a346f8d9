import { isInReach } from '../../../features/control-plane/connection/model/how-connected';
import { deviceCopy } from '../../../features/control-plane/core/copy/copy';
import { usePress } from '../../page-work/use-press';
import { useCore } from '../../shell/app-core';

/** The button that asks the computer how the session stands. */
export function useSessionSync(id: string, fail: (text: string) => void, clear: () => void) {
  const { store } = useCore();
  const { busy, press } = usePress<'sync'>();
  const { workHistory: copy } = deviceCopy();
  const sync = async () => {
    const { reachComputer, refreshConversation } = store.getState();
    clear();
    await reachComputer();
    if (!isInReach(store.getState())) fail(copy.offline);
    else if (!(await refreshConversation(id))) fail(copy.failure);
  };
  return { label: busy === null ? copy.sync : copy.syncing, busy: busy !== null, onPress: () => void press('sync', sync) };
}
