// The accounts and keys with which an engine uses its providers. Keys are shown by their first and last letters only.
import { DAY, HOUR } from '../../lib/clock';
import { json, Refusal } from '../wire/reply';
import type { Handler } from '../wire/routes';

/**
 * A disabledCause of null means that the account isn't disabled; any text is the cause. The other
 * facts may be missing, as in an account with just an id and a cause.
 */
interface Account {
  readonly id: string;
  readonly nickname?: string;
  readonly identityKey?: string;
  readonly ok?: boolean;
  readonly expiresAt?: number;
  readonly reason?: string;
  readonly disabledCause: string | null;
  readonly report?: { readonly limits: readonly object[] };
}

/**
 * Holds the preview in place of the key itself, so the whole key can't be read back from here.
 */
interface Key {
  readonly id: string;
  readonly label?: string;
  readonly preview: string;
  readonly isCurrent: boolean;
  readonly addedAt: number;
}

interface CredentialsOptions {
  readonly now: () => number;
  /** The providers are no longer what they were. */
  readonly changed: () => void;
}

/**
 * The share used decides the status: 38 of 100 is 0.38 and ok, 430 of 500 is 0.86 and a warning,
 * 620 of 500 is 1.24 and exhausted. Exactly 0.8 is still ok.
 */
const limit = (label: string, resetsAt: number, used: number, most: number) => ({
  id: label,
  window: { label, resetsAt },
  amount: { used, limit: most, usedFraction: used / most },
  status: used >= most ? 'exhausted' : used / most > 0.8 ? 'warning' : 'ok',
});

/**
 * Times are counted from the moment of creation, so these accounts look equally fresh whenever the
 * engine starts.
 */
const firstAccounts = (now: number): readonly Account[] => [
  {
    id: '7001',
    nickname: '晓禾',
    ok: true,
    expiresAt: now + 44 * DAY,
    disabledCause: null,
    report: { limits: [limit('5 小时', now + 3 * HOUR, 38, 100), limit('每周', now + 3 * DAY, 430, 500), { label: '并发', status: 'ok' }] },
  },
  {
    id: '7002',
    identityKey: 'nordlicht.studio@mail.example',
    ok: true,
    reason: '本周额度已用完，周一零点恢复',
    disabledCause: null,
    report: { limits: [limit('每周', now + 3 * DAY, 620, 500)] },
  },
  { id: '7003', disabledCause: '额度用尽' },
];

/** A whole key never leaves the computer. */
const previewOf = (key: string) => `${key.slice(0, 3)}…${key.slice(-4)}`;
/**
 * Typed never, so that after return refuse(...) the compiler knows the missing case is dealt with.
 */
const refuse = (status: number, code: string, message: string): never => {
  throw new Refusal(json({ error: { code, message } }, status));
};

export function createCredentials({ now, changed }: CredentialsOptions) {
  const accounts = new Map([['hanhai', firstAccounts(now())]]);
  const keys = new Map<string, readonly Key[]>([
    ['hanhai', [{ id: '31', label: '家里', preview: 'hh-…7d2f', isCurrent: true, addedAt: now() - 40 * DAY }]],
  ]);

  // Starts at the id of the key above, so the next one becomes 32 and ids don't repeat, even after
  // a deletion.
  let lastKey = 31;

  const accountsOf = (provider = '') => accounts.get(provider) ?? [];
  const keysOf = (provider = '') => keys.get(provider) ?? [];
  // Changes to keys end here: store the list, announce it, then answer.
  const keep = (provider: string, next: readonly Key[]) => {
    keys.set(provider, next);
    changed();
    return json({ ok: true });
  };
  // Each deed returns a new list. own must be the very object found in list, since they compare by
  // identity.
  const deeds: Readonly<Record<string, (list: readonly Account[], own: Account) => readonly Account[]>> = {
    // The chosen account moves to the front and the others are disabled, keeping a cause they
    // already had. Activating 7002 gives 7002 with null, 7001 with 已停用 and 7003 still with 额度用尽.
    activate: (list, own) => [
      { ...own, disabledCause: null },
      ...list.filter((one) => one !== own).map((one) => ({ ...one, disabledCause: one.disabledCause ?? '已停用' })),
    ],
    disconnect: (list, own) => list.filter((one) => one !== own),
    enable: (list, own) => list.map((one) => (one === own ? { ...one, disabledCause: null } : one)),
  };

  const routes: Readonly<Record<string, Handler>> = {
    'GET /agent/providers/:id/accounts': ({ params }) => json({ accounts: accountsOf(params['id']) }),
    'POST /agent/providers/:id/accounts/:account/:what': ({ params: { id = '', account, what = '' } }) => {
      const list = accountsOf(id);
      const own = list.find((one) => one.id === account);
      if (own === undefined) return refuse(404, 'account_not_found', '这个账号已不在电脑上');
      // A word with no deed leaves the list as it was, yet the change is announced and the answer
      // is ok.
      accounts.set(id, deeds[what]?.(list, own) ?? list);
      changed();
      return json({ ok: true });
    },
    'GET /agent/providers/:id/apikey-pool': ({ params }) => json({ keys: keysOf(params['id']) }),
    'POST /agent/providers/:id/apikey-pool': ({ params: { id = '' }, text }) => {
      const key = text('key');
      const label = text('label');
      if (key.startsWith('bad')) return refuse(400, 'invalid_key', '提供商不接受这把密钥');
      // The first key of a provider is in use at once; later ones wait to be activated.
      const isCurrent = keysOf(id).length === 0;
      // The key hh-12345678 is kept as hh-…5678. An empty label is left out altogether.
      const entry = { id: String(++lastKey), preview: previewOf(key), isCurrent, addedAt: now(), ...(label !== '' && { label }) };
      return keep(id, [...keysOf(id), entry]);
    },
    'POST /agent/providers/:id/apikey-pool/:key/activate': ({ params: { id = '', key } }) =>
      keep(
        id,
        keysOf(id).map((one) => ({ ...one, isCurrent: one.id === key })),
      ),
    'PATCH /agent/providers/:id/apikey-pool/:key': ({ params: { id = '', key }, text }) =>
      keep(
        id,
        keysOf(id).map((one) => (one.id === key ? { ...one, label: text('label') } : one)),
      ),
    'DELETE /agent/providers/:id/apikey-pool/:key': ({ params: { id = '', key } }) => {
      const left = keysOf(id).filter((one) => one.id !== key);
      // Deleting the key in use hands its place to the first one left: with 31 in use and 32 and
      // 33 behind it, removing 31 makes 32 current, while removing 33 changes nothing else.
      const hasCurrent = left.some(({ isCurrent }) => isCurrent);
      return keep(
        id,
        left.map((one, place) => (hasCurrent ? one : { ...one, isCurrent: place === 0 })),
      );
    },
  };
  return { routes };
}
