// Who knew whom before the world began, and what they had said to each other.
import { DAY, HOUR } from '../../lib/clock';
import { withPerson } from './post';
import type { Society } from './society';
import { jonas, mara, xiaohe, zhou } from './who';

/**
 * One letter of a talk, dated by its distance from the start so that the past keeps its age
 * whenever the world begins.
 */
interface Said {
  readonly by: number;
  /** Null for what is too old to be kept. */
  readonly text: string | null;
  readonly hoursAgo: number;
  /** What became of it, where that is more than arriving. */
  readonly state?: string;
  /**
   * Ends up in the letter's deliveryStatus, apart from its state.
   */
  readonly status?: string;
}

interface Talk {
  readonly between: readonly [number, number];
  readonly said: readonly Said[];
}

/**
 * The order of the talks does not matter, as their letters are merged by age below. The second one
 * shows the rarer outcomes: too old to keep, expired, partial, rejected and paused.
 */
const talks: readonly Talk[] = [
  {
    between: [xiaohe, mara],
    said: [
      { by: mara, text: 'The tide chart looks lovely on your lantern. Could we sell a few here in Bergen?', hoursAgo: 27 },
      { by: xiaohe, text: 'Yes! I can send ten by the end of the month.', hoursAgo: 26 },
      { by: xiaohe, text: '顺便说一句，月兔那款又卖完了 🏮', hoursAgo: 3 },
    ],
  },
  {
    between: [xiaohe, zhou],
    said: [
      { by: zhou, text: null, hoursAgo: 900 },
      { by: xiaohe, text: '木料到了吗？', hoursAgo: 800, state: 'expired' },
      { by: xiaohe, text: '报价单发你了，两台电脑都能看。', hoursAgo: 700, state: 'partial' },
      { by: xiaohe, text: '这一条发给了你已经停用的电脑。', hoursAgo: 690, state: 'rejected' },
      { by: xiaohe, text: '你先忙，不急。', hoursAgo: 680, status: 'paused' },
      { by: zhou, text: '灯架的图纸我改了一版，底座宽了两厘米，更稳。', hoursAgo: 50 },
      { by: xiaohe, text: '好，先做三个样品，周末我去取。', hoursAgo: 49 },
      { by: zhou, text: '样品好了，漆还要晾一天。', hoursAgo: 5 },
    ],
  },
  {
    between: [mara, jonas],
    said: [{ by: jonas, text: 'The new depth soundings are in. Shall we go through them on Thursday?', hoursAgo: 8 }],
  },
];

/**
 * The hours are how long the card lasts. Without them it never ends.
 */
interface OldCard {
  readonly from: number;
  readonly to: number;
  readonly type: string;
  readonly text?: string;
  readonly payload?: object;
  readonly hoursAgo: number;
  readonly hours?: number;
}

/**
 * The tea invitation was made 30 hours ago for 2 hours, so it has been over for 28.
 */
const cards: readonly OldCard[] = [
  { from: mara, to: xiaohe, type: 'contact-card', payload: { nickname: 'Jonas Feld', orvo_id: 'jonas_feld' }, hoursAgo: 90 },
  {
    from: mara,
    to: xiaohe,
    type: 'app-invite',
    hoursAgo: 30,
    hours: 2,
    payload: { name: '泡茶计时', app_id: 'tea-timer', url: 'https://rooms.orvo.example/tea/4711' },
  },
  { from: xiaohe, to: mara, type: 'text', text: '电脑关了，先在这里说：灯笼周四寄出。', hoursAgo: 28 },
  {
    from: mara,
    to: xiaohe,
    type: 'agent-share',
    text: 'How we found the tide error',
    hoursAgo: 4,
    payload: { url: 'https://share.orvo.example/s/tides' },
  },
  {
    from: zhou,
    to: xiaohe,
    type: 'file',
    payload: { name: '灯架-第三版.pdf', url: 'https://files.orvo.example/stand-3.pdf' },
    hoursAgo: 51,
  },
];

/**
 * The name that the first person gives to the second, seen from one side only.
 */
const remarks: readonly (readonly [person: number, peer: number, remark: string])[] = [
  [xiaohe, zhou, '老周（木工）'],
  [mara, xiaohe, 'Xiaohe (lanterns)'],
];

export function tellPast({ ties, post, open, bell, now: clock, cards: kept }: Society): void {
  // Read once, so that all dates are measured from the same moment.
  const now = clock();
  // Well before the oldest letter, which is 900 hours or 37.5 days old.
  for (const { between } of talks) ties.befriend(...between, now - 400 * DAY);
  for (const [person, peer, remark] of remarks) ties.call(person, peer, remark);
  open({ owner: mara, peer: xiaohe, computer: 'pc-nordlicht', until: now + 90 * DAY });

  // A box numbers its letters as they are put in and takes the last one as the newest of its
  // conversation. So the talks, which share people, are merged and sorted oldest first.
  const letters = talks.flatMap(({ between, said }) => said.map((one) => ({ ...one, between }))).sort((a, b) => b.hoursAgo - a.hoursAgo);
  for (const { between, by, text, hoursAgo, state, status } of letters) {
    const at = now - hoursAgo * HOUR;
    // Both boxes get this same object, so when the recipient reads it, the sender's copy shows as
    // read too. Letters older than 6 hours without a special state start out as seen.
    const letter = {
      text,
      at,
      arrived: at,
      ...(hoursAgo > 6 && state === undefined ? { seen: at } : {}),
      ...(state === undefined ? {} : { state }),
      ...(status === undefined ? {} : { deliveryStatus: { status } }),
    };
    for (const person of between) {
      const peer = between[person === between[0] ? 1 : 0];
      // Has to come before the recall. It marks what is already in the box as read, and the letter
      // put in next stays unread: of Zhou's letters to Xiaohe only the one from 5 hours ago counts
      // as new.
      if (person !== by && hoursAgo <= 6) post.read(person, withPerson(peer), Infinity);
      post.recall(person, withPerson(peer), person === by ? 'out' : 'in', letter);
    }
  }
  for (const { text = '', payload, hoursAgo, hours = Infinity, ...card } of cards) {
    // With hours left at Infinity the sum below is Infinity as well, and the card has no end.
    const createdAt = now - hoursAgo * HOUR;
    const facts = { text, payload: payload === undefined ? '' : JSON.stringify(payload), progress: '' };
    // Recalled as already read, and without being announced, so no neighbour answers an old card.
    kept.recall({ ...card, ...facts, createdAt, expiresAt: createdAt + hours * HOUR, status: 'read' });
  }
  // Comes last so that it covers whatever the steps above have rung. The bell hands out its stored
  // entries, so setting the flag here changes them in place.
  for (const person of [xiaohe, mara]) for (const news of bell.of(person)) news.read = true;
}
