import { createListeners } from '../../../lib/listeners';
import type { NetworkEvent, NetworkInfo } from './port';
import { addWithFirstEvent } from './with-first-event';

/** A browser does not say what it is connected by; "wifi" lets the app look for its computer nearby. */
const current = (): NetworkEvent => (navigator.onLine ? { type: 'wifi', connected: true } : { type: 'none', connected: false });

const listeners = createListeners<NetworkEvent>();
const tell = () => {
  listeners.tell(current());
};

export const networkInfo: NetworkInfo = {
  subscribe(listener) {
    if (listeners.size === 0) {
      addEventListener('online', tell);
      addEventListener('offline', tell);
    }
    const leave = addWithFirstEvent(listeners, listener, current);
    return () => {
      leave();
      if (listeners.size > 0) return;
      removeEventListener('online', tell);
      removeEventListener('offline', tell);
    };
  },
  refresh: tell,
};
