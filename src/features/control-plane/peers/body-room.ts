/**
 * Room for bodies on their way to the computer. It puts their pieces together in a buffer of a fixed size and refuses what does
 * not fit, so that a body waits here until those before it have been sent.
 */
export function createBodyRoom(limitBytes: number) {
  const waiting: { readonly bytes: number; readonly enter: () => void }[] = [];
  let taken = 0;
  const admit = () => {
    for (let next = waiting[0]; next !== undefined && (taken === 0 || taken + next.bytes <= limitBytes); next = waiting[0]) {
      waiting.shift();
      taken += next.bytes;
      next.enter();
    }
  };
  return {
    /** Runs `send` when there is room. */
    async use(bytes: number, send: () => Promise<void>): Promise<void> {
      await new Promise<void>((enter) => {
        waiting.push({ bytes, enter });
        admit();
      });
      try {
        await send();
      } finally {
        taken -= bytes;
        admit();
      }
    },
  };
}
