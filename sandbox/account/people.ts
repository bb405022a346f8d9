// Who lives in the sandbox. Everybody who signs in by a code with another number becomes a newcomer without computers.

export interface Person {
  /**
   * Has to stay positive: a refresh token carries it as text, and tokens of an earlier run are
   * accepted only when it reads as a number above 0. It also seeds the made-up statement.
   */
  readonly id: number;
  readonly phone: string;
  nickname: string;
  /** Empty until one is set: then only codes sign in. */
  password: string;
  avatar: string;
  readonly orvoId: string;
  /** The name under which `npm start` serves the app for this person. */
  readonly home?: string;
  readonly enterprise?: { readonly id: string; readonly name: string };
  /**
   * In millionths, so 128_450_000n is 128.45 credits. JSON.stringify throws on a bigint, so
   * convert it before it goes into a reply.
   */
  balanceMicroCredits: bigint;
  deactivated: boolean;
}

/**
 * The encoding is needed because the colours and url(#g) contain "#", which would otherwise end
 * the data and begin a fragment.
 */
const avatar = (letter: string, from: string, to: string) =>
  `data:image/svg+xml;charset=utf-8,${encodeURIComponent(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96"><defs><linearGradient id="g" x2="1" y2="1"><stop stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient></defs><rect width="96" height="96" fill="url(#g)"/><text x="48" y="62" font-family="sans-serif" font-size="42" fill="#fff" text-anchor="middle">${letter}</text></svg>`,
  )}`;

/**
 * Builds new objects on every call, so a changed nickname or balance does not reach the people of
 * another call. The ids 204811 and 204977 are written out in the apps test too.
 */
export function firstPeople(): Person[] {
  return [
    {
      id: 204_811,
      phone: '13800138001',
      nickname: '林晓禾',
      password: 'Orvo2027',
      avatar: avatar('禾', '#2f8f6b', '#1b5e7a'),
      orvoId: 'xiaohe',
      home: 'orvo',
      balanceMicroCredits: 128_450_000n,
      deactivated: false,
    },
    {
      id: 204_977,
      phone: '13800138002',
      nickname: 'Mara Lindqvist',
      password: 'Orvo2027',
      avatar: avatar('M', '#b4573a', '#7a2f5e'),
      orvoId: 'mara_l',
      home: 'mara',
      enterprise: { id: 'ent-nordlicht', name: 'Nordlicht Studio' },
      balanceMicroCredits: 9_300_000n,
      deactivated: false,
    },
    {
      id: 205_130,
      phone: '13800138003',
      nickname: '周远',
      password: 'Orvo2027',
      avatar: '',
      orvoId: 'zhouyuan',
      home: 'zhou',
      balanceMicroCredits: 20_000_000n,
      deactivated: false,
    },
    {
      id: 205_342,
      phone: '13800138004',
      nickname: 'Jonas Feld',
      password: 'Orvo2027',
      avatar: avatar('J', '#3b6ea8', '#274b6b'),
      orvoId: 'jonas_feld',
      balanceMicroCredits: 0n,
      deactivated: false,
    },
  ];
}

/**
 * Leaves home and enterprise undefined.
 */
export function newcomer(id: number, phone: string): Person {
  return { id, phone, nickname: '', password: '', avatar: '', orvoId: '', balanceMicroCredits: 0n, deactivated: false };
}
