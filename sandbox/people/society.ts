// Everybody in the sandbox and what is between them. One truth: the account service and all computers ask here.
import type { Clock } from '../../lib/clock';
import { createSeededRandom, makeUuid, type Random } from '../../lib/random';
import { createBell, type Bell } from './bell';
import { createCards, type Card, type Cards } from './cards';
import { createGroupAssistants } from './group-assistants';
import { createGroups, type Groups } from './groups';
import { createNeighbours } from './neighbours';
import { tellPast } from './past';
import { tellPastGroups } from './past-groups';
import { createPost, withComputer, withPerson, type Assistant, type Post } from './post';
import { createRequests, type Requests } from './requests';
import type { KnownComputer } from './their-computers';
import { createTies, type Share, type Ties } from './ties';

interface SocietyOptions {
  readonly clock: Clock;
  readonly random: Random;
  readonly knows: (person: number) => boolean;
  /** Whoever is signed in on no phone answers by themselves. */
  readonly isSignedIn: (person: number) => boolean;
  readonly computersOf: (person: number) => readonly KnownComputer[];
  readonly assistant: (computer: string) => Assistant | undefined;
  /** Hears of each card. */
  readonly cameCard: (card: Card) => void;
}

interface Manners {
  /** Assistants in groups do, in every answer. */
  nameEachOther: boolean;
  /** People answer also while somebody is signed in as them. */
  answerAlways: boolean;
}

export interface Society {
  readonly ties: Ties;
  readonly requests: Requests;
  readonly bell: Bell;
  readonly cards: Cards;
  readonly post: Post;
  readonly groups: Groups;
  /** How those behave who answer by themselves. */
  readonly manners: Manners;
  readonly makeId: () => string;
  readonly now: () => number;
  readonly computersOf: SocietyOptions['computersOf'];
  isOnline(person: number): boolean;
  /** A computer has woken up: it takes what waits for it. */
  wake(): void;
  /** Opens a computer to a friend, and tells both. */
  open(share: Omit<Share, 'id'>): Share;
  close(id: string): void;
}

export function createSociety({ clock, random, knows, isSignedIn, computersOf, assistant, cameCard }: SocietyOptions): Society {
  // The past has the same names in every run.
  let chance = createSeededRandom(29);
  // While this holds, groups tell neither assistants nor neighbours what happens, so telling the
  // past sets off no new answers.
  let isPast = true;
  // Reads chance at each call, so ids follow the switch to the caller's random at the end.
  const makeId = () => makeUuid(chance);
  // Gives ten digits, from 1000000000 to 9999999999: a chance of 0.5 makes 5500000000.
  const makeNumber = () => String(1e9 + Math.floor(chance() * 9e9));
  const now = clock.wall;

  // One object shared by reference. isAway reads answerAlways each time it is asked, so a change
  // takes effect without building anything anew.
  const manners: Manners = { nameEachOther: false, answerAlways: false };
  const ties = createTies(now);
  const bell = createBell(now, makeId);
  const reaches = (person: number) => {
    const computers = computersOf(person);
    // Somebody without computers counts as reached, since no machine could ever wake up to fetch
    // their letters. Otherwise one computer that is on is enough.
    return computers.length === 0 || computers.some(({ isReached }) => isReached());
  };
  // neighbours is created only further down, so it may be touched only inside a function that runs
  // later. A letter arriving before that point would throw.
  const post = createPost({ now, ties, reaches, assistant, arrived: (...letter) => neighbours.hear(...letter) });
  const cards = createCards({
    now,
    makeId: makeNumber,
    ties,
    knows,
    arrived(card) {
      cameCard(card);
      neighbours.see(card);
    },
  });
  const requests = createRequests({
    now,
    // Wrapped so that each call uses the generator of the moment; passing chance itself would keep
    // the one of the past for good.
    random: () => chance(),
    makeId,
    ties,
    bell,
    asked: (request) => neighbours.meet(request),
    // Each gets the note in their own conversation with the other, hence two notes with the names
    // swapped.
    befriended(one, other) {
      post.note(one, withPerson(other), 'friend.request.accepted');
      post.note(other, withPerson(one), 'friend.request.accepted');
    },
  });

  const groups = createGroups({
    now,
    makeId,
    ties,
    said(group, message) {
      if (!isPast) assistants.hear(group, message);
    },
    invited(invite) {
      if (!isPast) neighbours.join(invite);
    },
  });
  const assistants = createGroupAssistants({
    clock,
    manners,
    groups: () => groups,
    // An unknown computer gives undefined, which the comparison turns into not awake.
    isAwake: (computer) => assistant(computer)?.isAwake() === true,
  });

  const society: Society = {
    ties,
    requests,
    bell,
    cards,
    post,
    groups,
    manners,
    makeId,
    now,
    computersOf,
    // Differs from reaches(): somebody with neither a phone nor a computer is offline here, though
    // letters to them need not wait.
    isOnline: (person) => isSignedIn(person) || computersOf(person).some(({ isReached }) => isReached()),
    wake() {
      post.deliver();
      assistants.goOn();
    },
    open(facts) {
      const share = { id: makeId(), ...facts };
      const { owner, peer, computer } = share;
      // Replaces whatever this owner had open to the same peer. The notes follow in two places:
      // the owner's in the conversation with the person, the peer's in the one with the computer,
      // and only the peer's bell rings.
      ties.open(share);
      post.note(owner, withPerson(peer), 'friend.device.shared');
      post.note(peer, withComputer(owner, computer), 'friend.device.available');
      bell.ring(peer, owner, 'friend.device.available', computer);
      return share;
    },
    close(id) {
      const closed = ties.close(id);
      // An id that is unknown or already closed ends here, so closing twice tells the peer only
      // once.
      if (closed === undefined) return;
      const { owner, peer, computer } = closed;
      post.note(peer, withComputer(owner, computer), 'friend.device.revoked');
      bell.ring(peer, owner, 'friend.device.revoked', computer);
    },
  };
  // Needs the finished society, so it comes last, yet before the past is told, because letters,
  // cards and requests made there already call it.
  const neighbours = createNeighbours({ clock, society, isAway: (person) => manners.answerAlways || !isSignedIn(person) });
  tellPast(society);
  tellPastGroups(groups, now());
  isPast = false;
  // Switched only after the past is complete, so the caller's seed affects what comes later but
  // not the ids of the past.
  chance = random;
  return society;
}
