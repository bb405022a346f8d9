export interface Listeners<T> {
  /** The result takes the listener away again. The same function may listen twice. */
  add(listener: (value: T) => void): () => void;
  /** Tells those who listen now; one who leaves meanwhile hears nothing more. */
  tell(value: T): void;
  readonly size: number;
}

export function createListeners<T>(): Listeners<T> {
  const places = new Set<{ readonly listener: (value: T) => void }>();
  return {
    add(listener) {
      const place = { listener };
      places.add(place);
      return () => {
        places.delete(place);
      };
    },
    tell(value) {
      const now = Array.from(places);
      for (const place of now) if (places.has(place)) place.listener(value);
    },
    get size() {
      return places.size;
    },
  };
}
