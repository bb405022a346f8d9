// The account service: signing in, the profile, credits and the phones that are signed in.
import type { Clock } from '../../lib/clock';
import type { Random } from '../../lib/random';
import { iconOf } from '../apps/packages';
import { appBy } from '../apps/shelf';
import type { Dialect } from '../dialect/dialect';
import type { Society } from '../people/society';
import type { Peer } from '../wire/peer';
import { json } from '../wire/reply';
import { routes, type Call, type Handler } from '../wire/routes';
import { createBilling, type Billing } from './billing';
import { cardRoutes } from './card-routes';
import { friendRoutes } from './friend-routes';
import { groupRoutes } from './group-routes';
import { createLinkService } from './link-service';
import { firstPeople, newcomer, type Person } from './people';
import { createQrTickets } from './qr-tickets';
import { refuse } from './refuse';
import type { RelayAllowance } from './relay-allowance';
import { createTextCodes, type TextCodes, type TextMessage } from './text-codes';
import { createTokens, type Tokens } from './tokens';

export interface AccountService {
  readonly peer: Peer;
  readonly people: readonly Person[];
  readonly tokens: Tokens;
  readonly codes: TextCodes;
  /** What computers show, so that a phone signs in by scanning it. */
  readonly signInCodes: Omit<ReturnType<typeof createQrTickets>, 'routes'>;
  readonly billing: Omit<Billing, 'routes'>;
  /** What the relay carries today. */
  readonly relay: RelayAllowance;
  /** Whether the link service leads phones to a line. */
  readonly lines: { useLink: boolean };
  /** Who sends this request; refuses it when nobody is signed in. */
  personOf(call: Pick<Call, 'headers'>): Person;
}

interface AccountServiceOptions {
  readonly clock: Clock;
  readonly random: Random;
  readonly dialect: Dialect;
  readonly deliver: (message: TextMessage) => void;
  readonly society: Society;
}

const TRIES = 5;
const LOCK_MS = 900_000;

export function createAccountService({ clock, random, dialect, deliver, society }: AccountServiceOptions): AccountService {
  const people = firstPeople();
  const tokens = createTokens(clock, random, dialect);
  const codes = createTextCodes(clock, random, deliver);
  const wrongTries = new Map<string, { count: number; lastAt: number }>();
  const phones = new Map<string, Record<string, unknown>>();

  const seconds = () => Math.floor(clock.wall() / 1000);
  const byPhone = (phone: string) => people.find((person) => person.phone === phone);

  const personOf: AccountService['personOf'] = ({ headers }) => {
    const userId = tokens.userOf((headers['authorization'] ?? '').replace(/^Bearer /, ''));
    return people.find(({ id }) => id === userId) ?? refuse(401, 'token_expired', 'The access token is not valid any more.');
  };

  const phoneIn = (call: Call) => {
    const phone = call.text('phone');
    return /^1\d{10}$/.test(phone) ? phone : refuse(400, 'invalid_phone', 'Not a phone number.');
  };
  const takeCode = (phone: string, purpose: string, code: string) => {
    const result = codes.check(phone, purpose, code);
    if (result !== 'right') refuse(400, result, 'The code was not accepted.');
  };

  const signIn = (person: Person, call: Call) => {
    if (person.deactivated) refuse(403, 'account_deactivated', 'This account was closed.');
    const deviceId = call.text('device_id');
    return json(tokens.issue(person.id, deviceId));
  };

  const signInByPassword: Handler = (call) => {
    const phone = phoneIn(call);
    const person = byPhone(phone);
    const wrong = wrongTries.get(phone) ?? { count: 0, lastAt: 0 };
    if (wrong.count >= TRIES && clock.wall() - wrong.lastAt < LOCK_MS) refuse(423, 'account_locked', 'Too many wrong passwords.');
    if (person === undefined || person.password === '' || person.password !== call.text('password')) {
      const count = clock.wall() - wrong.lastAt < LOCK_MS ? wrong.count + 1 : 1;
      wrongTries.set(phone, { count, lastAt: clock.wall() });
      return refuse(401, 'authentication_failed', 'Phone number or password is wrong.');
    }
    wrongTries.delete(phone);
    return signIn(person, call);
  };

  const signInByCode: Handler = (call) => {
    const phone = phoneIn(call);
    takeCode(phone, 'login', call.text('code'));
    let person = byPhone(phone);
    if (person === undefined) people.push((person = newcomer(205_000 + people.length, phone)));
    return signIn(person, call);
  };

  const sendCode: Handler = (call) => {
    const phone = phoneIn(call);
    const purpose = call.text('purpose');
    if (purpose === 'deactivate' && byPhone(phone)?.enterprise !== undefined)
      refuse(403, 'enterprise_account_restricted', '企业账号请联系管理员注销。');
    const result = codes.send(phone, purpose);
    return result === 'sent' ? json({ ok: true }) : refuse(429, result, 'Not now.', { 'retry-after': '60' });
  };

  const resetPassword: Handler = (call) => {
    const phone = phoneIn(call);
    const password = call.text('new_password');
    const length = Array.from(password).length;
    if (length < 8 || length > 14 || !/[A-Z]/.test(password) || !/[a-z]/.test(password) || !/\d/.test(password))
      refuse(400, 'invalid_password', 'The password breaks the rule.');
    takeCode(phone, 'reset_password', call.text('code'));
    const person = byPhone(phone) ?? refuse(400, 'authentication_failed', 'Nobody has this number.');
    person.password = password;
    wrongTries.delete(phone);
    return json({ ok: true });
  };

  const refreshTokens: Handler = (call) => {
    const reply = tokens.refresh(call.text('refresh_token'));
    const person = people.find(({ id }) => id === reply?.user_id);
    return reply === undefined || person === undefined || person.deactivated
      ? refuse(400, 'invalid_grant', 'The refresh token was used before or withdrawn.')
      : json(reply);
  };

  const makeId = () =>
    Math.floor(random() * 36 ** 10)
      .toString(36)
      .padStart(10, '0');
  const qrTickets = createQrTickets({ clock, tokens, makeId });
  const billing = createBilling({ clock, dialect, makeId, personOf });
  const link = createLinkService({ clock, personOf });

  return {
    people,
    tokens,
    codes,
    personOf,
    signInCodes: qrTickets,
    billing,
    relay: link.relay,
    lines: link.lines,
    peer: routes({
      ...qrTickets.routes,
      ...billing.routes(people),
      ...link.routes,
      ...groupRoutes({ people, personOf, society }),
      ...friendRoutes({ dialect, people, personOf, society }),
      ...cardRoutes({ people, personOf, society }),
      'GET /api/v1/app-icons/:id': (call) => {
        personOf(call);
        const app = appBy(call.params['id'] ?? '');
        const icon = app === undefined ? undefined : iconOf(app);
        return icon === undefined ? { status: 404 } : { status: 200, headers: { 'content-type': icon.contentType }, body: icon.bytes };
      },
      'POST /oauth/link-binding/grant': (call) => {
        personOf(call);
        return json({ access_token: `grant.${makeId()}`, expires_at: clock.wall() + 600_000 });
      },
      'POST /api/v1/auth/sms/send': sendCode,
      'POST /api/v1/auth/login/password': signInByPassword,
      'POST /api/v1/auth/login/code': signInByCode,
      'POST /api/v1/auth/password/reset': resetPassword,
      'POST /oauth/token': refreshTokens,
      'GET /api/v1/user/profile': (call) => {
        const { id, nickname, phone, avatar, orvoId, enterprise } = personOf(call);
        return json({ id, nickname, phone, avatar, orvo_id: orvoId, enterprise });
      },
      'GET /api/v1/device-sessions': (call) => {
        const { id } = personOf(call);
        return json([...phones].filter(([key]) => key.startsWith(`${id} `)).map(([, phone]) => phone));
      },
      'POST /api/v1/device-sessions/current': (call) => {
        const { id } = personOf(call);
        const deviceId = call.text('device_id');
        phones.set(`${id} ${deviceId}`, {
          device_id: deviceId,
          device_name: call.text('name'),
          platform: call.text('platform'),
          status: 'active',
          last_seen_at: seconds(),
          last_login_at: seconds(),
        });
        return json({ ok: true });
      },
      'POST /api/v1/account/deactivate': (call) => {
        const person = personOf(call);
        if (person.enterprise !== undefined) refuse(403, 'enterprise_account_restricted', '企业账号请联系管理员注销。');
        takeCode(person.phone, 'deactivate', call.text('code'));
        person.deactivated = true;
        tokens.revoke(person.id);
        return json();
      },
    }),
  };
}
