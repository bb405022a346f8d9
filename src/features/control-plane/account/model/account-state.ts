// Who is signed in, and at which services.
import { createOwnedSlice } from '../../core/owned-slice';
import type { RuntimeConfig } from '../../core/runtime-config';
import { DOMAIN_FIELDS } from '../../core/state';
import type { Guard } from '../../core/state-domain';
import type { AccountSession } from '../../storage/account-records';
import type { AccountUser } from './account-user';

type SessionTokens = Pick<AccountSession, 'accessToken' | 'refreshToken'>;
type Endpoints = Pick<RuntimeConfig, 'environment' | 'accountBaseUrl' | 'serverBaseUrl'>;

const tokens = (session: Partial<SessionTokens> | null) => ({
  accountAccessToken: session?.accessToken ?? null,
  accountRefreshToken: session?.refreshToken ?? null,
});

const endpoints = ({ environment, accountBaseUrl, serverBaseUrl }: Endpoints) => ({
  'runtimeConfig.environment': environment,
  'runtimeConfig.accountBaseUrl': accountBaseUrl,
  'runtimeConfig.serverBaseUrl': serverBaseUrl,
});

export function createAccountState() {
  const { registration, update } = createOwnedSlice({ name: 'account', fields: DOMAIN_FIELDS.account });
  return {
    registration,
    /** A login. */
    acceptSession: (session: SessionTokens, accountUser: AccountUser, config: Endpoints, guard?: Guard) =>
      update(() => ({ ...tokens(session), accountUser, ...endpoints(config) }), guard),
    /** What the phone had saved; null when nobody was signed in. */
    restoreSession: (session: Partial<AccountSession> | null, config: Endpoints, guard?: Guard) =>
      update(() => ({ ...tokens(session), accountUser: session?.user ?? null, ...endpoints(config) }), guard),
    renewTokens: (session: SessionTokens, guard?: Guard) => update(() => tokens(session), guard),
    clearSession: (guard?: Guard) => update(() => ({ ...tokens(null), accountUser: null }), guard),
  };
}
