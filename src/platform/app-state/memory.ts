import { createListeners } from '../../../lib/listeners';
import type { AppState, AppStateName } from './port';

/** An app that a test sends to the back and to the front. */
export function createMemoryAppState(start: AppStateName = 'active'): AppState & { set(state: AppStateName): void } {
  const listeners = createListeners<AppStateName>();
  let current = start;
  return {
    current: () => current,
    subscribe: listeners.add,
    set(state) {
      if (state === current) return;
      current = state;
      listeners.tell(state);
    },
  };
}
