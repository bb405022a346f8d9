import { expect, it } from 'vitest';
import type { PersistedRuntimeConfig, RuntimeConfig } from '../../core/runtime-config';
import { createRuntimeConfigNormalizer } from '../../core/runtime-config';
import type { AccountSession } from '../../storage/account-records';
import { readSavedLogin } from './saved-login';

const defaults: RuntimeConfig = {
  environment: 'production',
  accountBaseUrl: 'https://account.example',
  serverBaseUrl: 'https://server.example',
  deviceId: '',
  pcBaseUrl: '',
  workspacePath: '',
};
const user = { id: 'u1', name: '小林', email: '13800138001' };
const session: AccountSession = { accessToken: 'a', refreshToken: 'r', user, environment: 'production' };

it.each([
  ['an address that is none', { accountBaseUrl: 'http://[' }, session, true],
  ['a field of the wrong kind', { environment: 7 }, session, true],
  ['a user that is no record', {}, { ...session, user: 'u1' }, false],
  ['another environment', { environment: 'test' }, session, false],
])('starts in spite of %s', (_damage, config, account, signedIn) => {
  const saved = readSavedLogin(
    config as Partial<PersistedRuntimeConfig>,
    account as Partial<AccountSession>,
    defaults,
    createRuntimeConfigNormalizer(defaults),
  );
  expect([saved.config.accountBaseUrl, saved.session !== null, saved.foreign]).toEqual([defaults.accountBaseUrl, signedIn, !signedIn]);
});
