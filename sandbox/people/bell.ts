// What the account service tells somebody of their friends, each in a list of their own.

export interface News {
  readonly id: string;
  readonly sequence: number;
  readonly peer: number;
  readonly kind: string;
  /** The request, the computer or the person that it is about. */
  readonly entityId: string;
  readonly createdAt: number;
  read: boolean;
}

export interface Bell {
  ring(person: number, peer: number, kind: string, entityId: string): void;
  /** Newest first. */
  of(person: number): readonly News[];
}

export function createBell(now: () => number, makeId: () => string): Bell {
  const news = new Map<number, readonly News[]>();
  const of = (person: number) => news.get(person) ?? [];
  return {
    of,
    ring(person, peer, kind, entityId) {
      const sequence = (of(person)[0]?.sequence ?? 0) + 1;
      news.set(person, [{ id: makeId(), sequence, peer, kind, entityId, createdAt: now(), read: false }, ...of(person)]);
    },
  };
}
