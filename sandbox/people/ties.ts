// Who knows whom, who has blocked whom, and whose computer is open to whom: the account service and every computer ask here.

interface Friend {
  readonly peer: number;
  readonly since: number;
  /** What the one who asks calls the other; "" for nothing. */
  readonly remark: string;
  /** Counts how often these two have become friends. */
  readonly epoch: number;
}

export interface Share {
  readonly id: string;
  readonly owner: number;
  readonly computer: string;
  readonly peer: number;
  readonly until: number;
}

export interface Ties {
  areFriends(one: number, other: number): boolean;
  /** Newest first. */
  friendsOf(person: number): readonly Friend[];
  befriend(one: number, other: number, since?: number): void;
  /** Ends the friendship and what was open because of it. */
  part(one: number, other: number): void;
  call(person: number, peer: number, remark: string): void;
  remarkOf(person: number, peer: number): string;
  /** Ends the friendship, too. */
  block(person: number, peer: number): void;
  unblock(person: number, peer: number): void;
  /** Newest first. */
  blockedBy(person: number): readonly { readonly peer: number; readonly at: number }[];
  /** One of them has blocked the other. */
  areApart(one: number, other: number): boolean;
  /** Opens a computer to a friend; takes the place of what was open to them before. */
  open(share: Share): void;
  close(id: string): Share | undefined;
  /** What somebody has opened to others, or others to them, and is still open. */
  openedBy(owner: number): readonly Share[];
  openTo(peer: number): readonly Share[];
}

const pair = (one: number, other: number) => (one < other ? `${one} ${other}` : `${other} ${one}`);

export function createTies(now: () => number): Ties {
  const friends = new Map<string, number>();
  const epochs = new Map<string, number>();
  const remarks = new Map<string, string>();
  const blocks = new Map<string, { readonly person: number; readonly peer: number; readonly at: number }>();
  let shares: readonly Share[] = [];

  const valid = () => shares.filter(({ until }) => until > now());
  const ties: Ties = {
    areFriends: (one, other) => friends.has(pair(one, other)),
    friendsOf: (person) =>
      [...friends]
        .flatMap(([key, since]) => {
          const ids = key.split(' ').map(Number);
          const peer = ids.find((id) => id !== person);
          if (peer === undefined || !ids.includes(person)) return [];
          return [{ peer, since, remark: ties.remarkOf(person, peer), epoch: epochs.get(key) ?? 1 }];
        })
        .sort((a, b) => b.since - a.since || b.peer - a.peer),
    befriend(one, other, since = now()) {
      const key = pair(one, other);
      if (friends.has(key)) return;
      friends.set(key, since);
      epochs.set(key, (epochs.get(key) ?? 0) + 1);
    },
    part(one, other) {
      friends.delete(pair(one, other));
      shares = shares.filter(({ owner, peer }) => pair(owner, peer) !== pair(one, other));
    },
    call(person, peer, remark) {
      remarks.set(`${person} ${peer}`, remark);
    },
    remarkOf: (person, peer) => remarks.get(`${person} ${peer}`) ?? '',
    block(person, peer) {
      ties.part(person, peer);
      blocks.set(`${person} ${peer}`, { person, peer, at: now() });
    },
    unblock(person, peer) {
      blocks.delete(`${person} ${peer}`);
    },
    blockedBy: (person) => [...blocks.values()].filter((block) => block.person === person).reverse(),
    areApart: (one, other) => blocks.has(`${one} ${other}`) || blocks.has(`${other} ${one}`),
    open(share) {
      shares = [...valid().filter(({ owner, peer }) => owner !== share.owner || peer !== share.peer), share];
    },
    close(id) {
      const closed = shares.find((share) => share.id === id);
      shares = shares.filter((share) => share !== closed);
      return closed;
    },
    openedBy: (owner) => valid().filter((share) => share.owner === owner),
    openTo: (peer) => valid().filter((share) => share.peer === peer),
  };
  return ties;
}
