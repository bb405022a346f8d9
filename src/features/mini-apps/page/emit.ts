/** Tells the page's own scripts; what they do wrong stays theirs. */
export function emit(name: string, detail: unknown): void {
  window.dispatchEvent(new CustomEvent(name, { detail }));
}

type Listener = (detail: never) => void;

/** Registers a function for what an event carries, and answers how to take it back. Anything but a function is no listener. */
export function listen(name: string, listener: unknown): () => void {
  if (typeof listener !== 'function') return () => undefined;
  const hear = (event: Event) => {
    (listener as Listener)((event as CustomEvent<never>).detail);
  };
  window.addEventListener(name, hear);
  return () => {
    window.removeEventListener(name, hear);
  };
}
