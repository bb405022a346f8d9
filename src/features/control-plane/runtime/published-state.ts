// The one state that screens read, whichever generation it comes from.
import { codedError } from '../../../../lib/coded-error';
import { entryOf } from '../../../../lib/records';
import type { RuntimeData } from '../core/state';
import type { RuntimeActions } from './actions';
import type { Release } from './lifecycle';

/** Answers from the latest state, also inside a callback that was made earlier. */
interface PublishedGetters {
  getActiveRows(): RuntimeData['activeSessionRows'];
  getTailStatus(): RuntimeData['activeTailStatus'];
  getUsageLine(): RuntimeData['activeUsageLine'];
  getSessionExtras(): RuntimeData['activeSessionExtras'];
  getActiveSessionModel(): RuntimeData['sessionModelById'][string] | null;
  getActiveSessionThinking(): string | null;
}

export type RuntimeState = RuntimeData & RuntimeActions & PublishedGetters;
type StateListener = (state: RuntimeState, previous: RuntimeState) => void;

export interface OrvoStore {
  getState(): RuntimeState;
  /** The first state of the process; it never changes. */
  getInitialState(): RuntimeState;
  subscribe(listener: StateListener): Release;
  /** Always throws: only actions change the state. */
  setState(change: unknown): never;
}

interface PublishedState {
  readonly store: OrvoStore;
  publish(data: RuntimeData): void;
  clear(): void;
}

export function createPublishedState(data: RuntimeData, actions: RuntimeActions): PublishedState {
  const listeners = new Set<StateListener>();
  const ofActiveSession = <Value>(byId: Readonly<Record<string, Value>>) =>
    latest.activeSessionId === null ? null : (entryOf(byId, latest.activeSessionId) ?? null);
  const getters: PublishedGetters = {
    getActiveRows: () => latest.activeSessionRows,
    getTailStatus: () => latest.activeTailStatus,
    getUsageLine: () => latest.activeUsageLine,
    getSessionExtras: () => latest.activeSessionExtras,
    getActiveSessionModel: () => ofActiveSession(latest.sessionModelById),
    getActiveSessionThinking: () => ofActiveSession(latest.sessionThinkingById),
  };
  const constant = { ...actions, ...getters };
  /** The state itself and no copy of it: this runs with every change. */
  const withActions = (state: RuntimeData) => Object.setPrototypeOf(state, constant) as RuntimeState;
  const first = withActions(data);
  let latest = first;

  const store: OrvoStore = {
    getState: () => latest,
    getInitialState: () => first,
    subscribe(listener: StateListener) {
      listeners.add(listener);
      return () => {
        listeners.delete(listener);
      };
    },
    setState(): never {
      throw codedError('orvo_store_raw_write_forbidden');
    },
  };

  return {
    store,
    publish(next) {
      const previous = latest;
      latest = withActions(next);
      for (const listener of Array.from(listeners)) {
        try {
          listener(latest, previous);
        } catch {
          // One screen's fault is not another's.
        }
      }
    },
    clear() {
      listeners.clear();
    },
  };
}
