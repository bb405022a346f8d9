import { createListeners } from '../../../lib/listeners';
import type { NetworkEvent, NetworkInfo } from './port';
import { addWithFirstEvent } from './with-first-event';

interface MemoryNetworkInfo extends NetworkInfo {
  /** Changes the network and tells the listeners. */
  set(event: NetworkEvent): void;
  /** Changes the network without an event, as one Wi-Fi to another can: only `refresh` shows it. */
  setSilently(event: NetworkEvent): void;
}

export function createMemoryNetworkInfo(start: NetworkEvent = { type: 'wifi', connected: true }): MemoryNetworkInfo {
  const listeners = createListeners<NetworkEvent>();
  let current = start;
  return {
    subscribe: (listener) => addWithFirstEvent(listeners, listener, () => current),
    refresh() {
      void Promise.resolve().then(() => {
        listeners.tell(current);
      });
    },
    set(event) {
      current = event;
      listeners.tell(event);
    },
    setSilently(event) {
      current = event;
    },
  };
}
