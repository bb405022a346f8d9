import type { Listeners } from '../../../lib/listeners';
import type { NetworkEvent } from './port';

/** Adds a listener that soon hears how things stand, unless it has left by then. */
export function addWithFirstEvent(
  listeners: Listeners<NetworkEvent>,
  listener: (event: NetworkEvent) => void,
  current: () => NetworkEvent,
): () => void {
  let here = true;
  const leave = listeners.add(listener);
  void Promise.resolve().then(() => {
    if (here) listener(current());
  });
  return () => {
    here = false;
    leave();
  };
}
