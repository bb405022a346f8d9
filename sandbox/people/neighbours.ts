// Whoever is signed in nowhere answers by themselves, so that one window is enough to try everything.
import type { Clock } from '../../lib/clock';
import { decodeShareCard, encodeShareResultCard } from '../../shared/friends/share-card';
import type { Card } from './cards';
import type { GroupInvite } from './groups';
import { withPerson } from './post';
import type { FriendRequest } from './requests';
import type { Society } from './society';
import { jonas, mara, xiaohe, zhou } from './who';

/**
 * The clock drives the delays and also dates the end of shared access.
 */
interface NeighboursOptions {
  readonly clock: Clock;
  readonly society: Pick<Society, 'ties' | 'groups' | 'post' | 'cards' | 'requests' | 'computersOf' | 'open'>;
  /** Nobody answers in their name. */
  readonly isAway: (person: number) => boolean;
}

/**
 * Shorter than the thinking time, so a letter is seen before it is answered.
 */
const READING_MS = 1500;
const THINKING_MS = 4000;
const MONTH = 30 * 86_400_000;

/**
 * Somebody without an entry here has a single stock phrase.
 */
const phrases: Readonly<Record<number, readonly string[]>> = {
  [xiaohe]: ['收到，我下午看。', '好呀！', '灯笼先给你留两盏 🏮'],
  [mara]: ['Got it, thanks!', 'Lovely. I will have a look after lunch.', '好的！（I am practising 😄）'],
  [zhou]: ['行，周末我送过去。', '图纸我再改一版。', '好。'],
  [jonas]: ['Thursday works for me.', 'Thanks, will do.', '👍'],
};

export function createNeighbours({ clock, society, isAway }: NeighboursOptions) {
  const { ties, post, cards, requests, computersOf, open } = society;
  const said = new Map<number, number>();
  const phraseOf = (person: number): string => {
    const own = phrases[person] ?? ['好的，收到。'];
    const count = said.get(person) ?? 0;
    said.set(person, count + 1);
    // The count runs over all of a person's talks. With three phrases the fourth answer has 3 % 3
    // = 0 and starts again from the first.
    return own[count % own.length] ?? '';
  };
  /** What somebody does after a while, unless they have a phone in hand by then. */
  const later = (person: number, ms: number, act: () => void) => {
    // Checked now and again when the time is up. Whoever holds a phone when something arrives is
    // not answered for, even if they put it down before the delay ends.
    if (!isAway(person)) return;
    clock.schedule(() => {
      if (isAway(person)) act();
    }, ms);
  };

  const answerShare = (owner: number, peer: number, id: string) => {
    // The first computer that can be reached is the only one shared. With none, or without
    // friendship, the request is denied.
    const computer = computersOf(owner).find(({ isReached }) => isReached());
    if (computer !== undefined && ties.areFriends(owner, peer)) {
      // Access is opened before the approval is written, so it already holds when the friend
      // learns of it. It ends after 30 days.
      open({ owner, peer, computer: computer.id, until: clock.wall() + MONTH });
      post.write(owner, peer, encodeShareResultCard({ id, state: 'approved', devices: [computer.name] }));
    } else post.write(owner, peer, encodeShareResultCard({ id, state: 'denied' }));
  };

  return {
    hear(to: number, from: number, text: string) {
      later(to, READING_MS, () => {
        // Infinity means everything so far, as the post limits it to what is in the box.
        post.read(to, withPerson(from), Infinity);
      });
      const card = decodeShareCard(text);
      // A result closes a share request, so it is marked as read and gets no reply.
      if (card?.kind === 'result') return;
      later(to, THINKING_MS, () => {
        // Null means an ordinary text, which gets a phrase. What is left is a share request, whose
        // id goes back in the result so that the two can be matched.
        if (card === null) post.write(to, from, phraseOf(to));
        else answerShare(to, from, card.id);
      });
    },
    see({ id, from, to, type }: Card) {
      later(to, READING_MS, () => {
        cards.read(to, from);
      });
      later(to, THINKING_MS, () => {
        // Only texts and app invitations are answered. A file or a contact card is just marked as
        // read.
        if (type === 'text') cards.send({ from: to, to: [from], type: 'text', text: phraseOf(to), payload: '', lastsMs: 0 });
        else if (type === 'app-invite') cards.answer(to, id, 'accepted');
      });
    },
    /** Those who are asked to join a group do. */
    join({ id, accountId, memberType }: GroupInvite) {
      const person = Number(accountId);
      // Invitations for assistants and devices stay pending, as nobody answers them here.
      if (memberType === 'human')
        later(person, THINKING_MS, () => {
          // The groups are read from the society only now, so they may be set after the neighbours
          // were created.
          society.groups.answer(person, id, 'accepted');
        });
    },
    meet({ id, recipient }: FriendRequest) {
      later(recipient, THINKING_MS, () => {
        requests.answer(recipient, id, 'accepted');
      });
    },
  };
}
