// Who knows whom in the sandbox, and what they last said to each other.

interface Said {
  /**
   * Seen by the one whose list it is in: `out` is what that person wrote.
   */
  readonly direction: 'in' | 'out';
  readonly text: string;
  /**
   * An age instead of a date, so that the talk looks equally recent whenever the sandbox runs.
   */
  readonly hoursAgo: number;
}

interface Friend {
  readonly userId: string;
  readonly nickname: string;
  readonly remark: string;
  readonly orvoId: string;
  readonly avatar: string;
  /** A computer that the friend lets the owner use. */
  readonly device?: { readonly deviceId: string; readonly name: string };
  /**
   * Oldest first, so `hoursAgo` falls from entry to entry, as in 27, 26, 3.
   */
  readonly talk: readonly Said[];
}

const xiaohe: Friend = {
  userId: '204811',
  nickname: '林晓禾',
  remark: 'Xiaohe (lanterns)',
  orvoId: 'xiaohe',
  avatar: '',
  talk: [
    { direction: 'out', text: 'The tide chart looks lovely on your lantern. Could we sell a few here in Bergen?', hoursAgo: 27 },
    { direction: 'in', text: 'Yes! I can send ten by the end of the month.', hoursAgo: 26 },
    { direction: 'in', text: '顺便说一句，月兔那款又卖完了 🏮', hoursAgo: 3 },
  ],
};

/**
 * Her talk is the one above heard from the other end, with each direction turned round. A change
 * to the texts or hours there shows on both sides.
 */
const mara: Friend = {
  userId: '204977',
  nickname: 'Mara Lindqvist',
  remark: '',
  orvoId: 'mara_l',
  avatar: '',
  device: { deviceId: 'pc-nordlicht', name: "Mara's Studio" },
  talk: xiaohe.talk.map((said) => ({ ...said, direction: said.direction === 'in' ? 'out' : 'in' })),
};

const zhou: Friend = {
  userId: '205130',
  nickname: '周远',
  remark: '老周（木工）',
  orvoId: 'zhouyuan',
  avatar: '',
  talk: [
    { direction: 'in', text: '灯架的图纸我改了一版，底座宽了两厘米，更稳。', hoursAgo: 50 },
    { direction: 'out', text: '好，先做三个样品，周末我去取。', hoursAgo: 49 },
    { direction: 'in', text: '样品好了，漆还要晾一天。', hoursAgo: 5 },
  ],
};

const jonas: Friend = {
  userId: '205342',
  nickname: 'Jonas Feld',
  remark: '',
  orvoId: 'jonas_feld',
  avatar: '',
  talk: [{ direction: 'in', text: 'The new depth soundings are in. Shall we go through them on Thursday?', hoursAgo: 8 }],
};

/**
 * The two accounts have each other in their lists, so their talk can be seen from both ends. The
 * other friend of each stands on one side only, and any other account has no friends here.
 */
export const friendsOf = (userId: number): readonly Friend[] =>
  userId === 204_811 ? [mara, zhou] : userId === 204_977 ? [xiaohe, jonas] : [];
