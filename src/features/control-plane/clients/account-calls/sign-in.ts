// Signing in, the user's own record, and the phones that are signed in.
import { listOf } from '../../../../../lib/json';
import { requireVerdict } from '../../../../../lib/write-or-find';
import type { AccountRequestOptions } from '../account-requests';
import { accountTokensOf, accountUserOf } from '../model/account-replies';
import { fields, WORKS_ONCE, type AskAccount } from './account-caller';

type ReadOptions = Pick<AccountRequestOptions, 'signal' | 'budget' | 'headers' | 'timeoutMs'>;

export const signInCalls = (ask: AskAccount) => ({
  sendLoginCode: (baseUrl: string, phone: string) => fields(ask(baseUrl, 'sendLoginCode', {}, { phone, purpose: 'login' }, WORKS_ONCE)),
  sendResetPasswordCode: async (baseUrl: string, phone: string) =>
    requireVerdict(await ask(baseUrl, 'sendLoginCode', {}, { phone, purpose: 'reset_password' }, WORKS_ONCE)),
  resetPassword: async (baseUrl: string, phone: string, code: string, newPassword: string) =>
    requireVerdict(await ask(baseUrl, 'resetPassword', {}, { phone, code, new_password: newPassword }, WORKS_ONCE)),
  loginByPassword: async (baseUrl: string, phone: string, password: string, deviceId?: string) =>
    // It works again, but whoever has a slow line must get in, too.
    accountTokensOf(await ask(baseUrl, 'loginByPassword', {}, { phone, password, device_id: deviceId || undefined }, WORKS_ONCE)),
  loginByCode: async (baseUrl: string, phone: string, code: string, deviceId?: string) =>
    accountTokensOf(await ask(baseUrl, 'loginByCode', {}, { phone, code, device_id: deviceId || undefined }, WORKS_ONCE)),
  refreshSession: async (baseUrl: string, refreshToken: string, deviceId: string) => {
    const body = { grant_type: 'refresh_token', client_id: 'orvo-mobile', refresh_token: refreshToken, device_id: deviceId };
    return accountTokensOf(await ask(baseUrl, 'refreshSession', {}, body, WORKS_ONCE));
  },

  scanQrTicket: (baseUrl: string, id: string, deviceName: string) =>
    fields(ask(baseUrl, 'scanQrTicket', { id }, { deviceName }, WORKS_ONCE)),
  confirmQrTicket: (baseUrl: string, id: string, deviceId: string, deviceName: string, fingerprint?: string) =>
    fields(ask(baseUrl, 'confirmQrTicket', { id }, { deviceId, deviceName, fingerprint: fingerprint || undefined }, WORKS_ONCE)),
  exchangeQrTicket: async (baseUrl: string, id: string, deviceId: string) =>
    accountTokensOf(await ask(baseUrl, 'exchangeQrTicket', { id }, { deviceId }, WORKS_ONCE)),

  sendDeactivateCode: (baseUrl: string, phone: string) =>
    fields(ask(baseUrl, 'sendLoginCode', {}, { phone, purpose: 'deactivate' }, WORKS_ONCE)),
  requestDeactivate: (baseUrl: string, token: string, code: string) =>
    fields(ask(baseUrl, 'requestDeactivate', {}, { code }, { ...WORKS_ONCE, token })),

  getProfile: async (baseUrl: string, token: string, options: ReadOptions = {}) =>
    accountUserOf(await ask(baseUrl, 'getProfile', {}, undefined, { ...options, token })),
  listDeviceSessions: async (baseUrl: string, token: string, options: ReadOptions = {}) =>
    listOf(await ask(baseUrl, 'getDeviceSessions', {}, undefined, { ...options, token })),
  registerDeviceSession: (
    baseUrl: string,
    token: string,
    phone: { readonly deviceId: string; readonly deviceName: string; readonly platform: string; readonly fingerprint?: string },
  ) => {
    const { deviceId, deviceName, platform, fingerprint } = phone;
    const body = { device_id: deviceId, name: deviceName, platform, fingerprint: fingerprint || undefined, s5_batch_v1: true };
    return fields(ask(baseUrl, 'registerDeviceSession', {}, body, { token }));
  },
  linkBindingGrant: (baseUrl: string, token: string, refresh_token: string, device_id: string, role: string, options: ReadOptions = {}) =>
    fields(ask(baseUrl, 'linkBindingGrant', {}, { device_id, role, refresh_token }, { ...options, token })),
});
