// Who is signed in where. A refresh token works once: its reply brings the next one.
import { HOUR } from '../../lib/clock';
import type { Clock } from '../../lib/clock';
import type { Random } from '../../lib/random';
import type { Dialect } from '../dialect/dialect';

interface TokenReply {
  readonly access_token: string;
  readonly refresh_token: string;
  /** Seconds. */
  readonly expires_in: number;
  readonly user_id: number;
}

export interface Tokens {
  issue(userId: number, deviceId: string): TokenReply;
  /** The user of a valid access token. */
  userOf(accessToken: string): number | undefined;
  refresh(refreshToken: string): TokenReply | undefined;
  /** Whether somebody is signed in on any phone. */
  isSignedIn(userId: number): boolean;
  /** Signs a device out. */
  revoke(userId: number, deviceId?: string): void;
  /** Every access token is old from now on; refresh tokens stay good. */
  expireAccess(): void;
}

interface Login {
  readonly userId: number;
  readonly deviceId: string;
}

const LIFETIME_MS = 2 * HOUR;

export function createTokens(clock: Clock, random: Random, dialect: Dialect): Tokens {
  const run = Math.floor(random() * 2 ** 32).toString(36);
  const access = new Map<string, Login & { readonly expiresAt: number }>();
  const refresh = new Map<string, Login>();
  const spent = new Set<string>();
  let serial = 0;

  const issue = (userId: number, deviceId: string): TokenReply => {
    serial++;
    const reply = {
      access_token: `access.${run}.${userId}.${serial}`,
      refresh_token: `refresh.${run}.${userId}.${serial}`,
      expires_in: LIFETIME_MS / 1000,
      user_id: userId,
    };
    access.set(reply.access_token, { userId, deviceId, expiresAt: clock.wall() + LIFETIME_MS });
    refresh.set(reply.refresh_token, { userId, deviceId });
    return reply;
  };

  /** A token of an earlier run of the sandbox: whoever was signed in then still is. */
  const fromEarlierRun = (token: string): Login | undefined => {
    const [kind, otherRun, userId] = token.split('.');
    return kind === 'refresh' && otherRun !== run && !spent.has(token) && Number(userId) > 0
      ? { userId: Number(userId), deviceId: '' }
      : undefined;
  };

  return {
    issue,
    userOf(token) {
      const login = access.get(token);
      return login !== undefined && login.expiresAt > clock.wall() ? login.userId : undefined;
    },
    refresh(token) {
      const login = refresh.get(token) ?? fromEarlierRun(token);
      if (login === undefined) return undefined;
      refresh.delete(token);
      spent.add(token);
      return dialect.or('renewals', issue(login.userId, login.deviceId), (reply) => {
        refresh.set(token, login);
        return { ...reply, refresh_token: token };
      });
    },
    isSignedIn: (userId) => [...refresh.values()].some((login) => login.userId === userId),
    revoke(userId, deviceId) {
      for (const logins of [access, refresh])
        for (const [token, login] of logins)
          if (login.userId === userId && (deviceId === undefined || login.deviceId === deviceId)) logins.delete(token);
    },
    expireAccess() {
      access.clear();
    },
  };
}
