// What Expo's native objects have in common.

type Listener = (...details: unknown[]) => void;

export class EventEmitter {
  private readonly listeners = new Map<string, Set<Listener>>();

  addListener(event: string, listener: Listener) {
    this.listeners.set(event, (this.listeners.get(event) ?? new Set()).add(listener));
    return {
      remove: () => {
        this.removeListener(event, listener);
      },
    };
  }
  removeListener(event: string, listener: Listener) {
    this.listeners.get(event)?.delete(listener);
  }
  removeAllListeners(event: string) {
    this.listeners.delete(event);
  }
  emit(event: string, ...details: unknown[]) {
    for (const listener of new Set(this.listeners.get(event))) listener(...details);
  }
}
export class NativeModule extends EventEmitter {}
export class SharedObject extends EventEmitter {
  /** Ends what stands behind it. */
  release() {
    // Most have nothing to end.
  }
}
export class SharedRef extends SharedObject {}
