import type { RuntimeData } from '../../features/control-plane/core/state';

/** The app's store as far as a component needs it: all that is published, and the actions that the component calls. */
export interface StoreOf<Actions = object> {
  getState(): RuntimeData & Actions;
  getInitialState(): RuntimeData & Actions;
  subscribe(listener: (state: RuntimeData & Actions, previous: RuntimeData & Actions) => void): () => void;
}
