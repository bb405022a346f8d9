// Tells whether what was begun for a draft still fits when it comes back: the same draft, the same visit, nothing typed since.

interface DraftToken {
  readonly scope: string;
  readonly generation: number;
  readonly edits: number;
}

interface DraftLoadGuard {
  /** Another scope begins a new generation; the same one changes nothing. */
  setScope(ownerKey: string | null, key: string | null): void;
  edited(): void;
  capture(): DraftToken;
  /** Nothing has changed since. */
  current(token: DraftToken): boolean;
  /** The same visit to the same draft, whatever was typed. */
  sameOwner(token: DraftToken): boolean;
}

export function createDraftLoadGuard(): DraftLoadGuard {
  let now: DraftToken = { scope: JSON.stringify([null, null]), generation: 0, edits: 0 };
  const sameOwner = ({ scope, generation }: DraftToken) => scope === now.scope && generation === now.generation;
  return {
    setScope(ownerKey, key) {
      const scope = JSON.stringify([ownerKey, key]);
      if (scope !== now.scope) now = { scope, generation: now.generation + 1, edits: 0 };
    },
    edited() {
      now = { ...now, edits: now.edits + 1 };
    },
    capture: () => now,
    current: (token) => sameOwner(token) && token.edits === now.edits,
    sameOwner,
  };
}
