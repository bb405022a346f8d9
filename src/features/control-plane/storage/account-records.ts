// Who is signed in, on which phone, and which computers they have. Kept bare in the phone's secure store.
import { fieldsOf, isRecord, parseJson } from '../../../../lib/json';
import type { SecureStore } from '../../../platform/secure-store/port';
import type { AccountUser } from '../account/model/account-user';
import type { Computer } from '../account/model/computer';
import { persistedRuntimeConfig, type PersistedRuntimeConfig, type RuntimeConfig } from '../core/runtime-config';

export interface AccountSession {
  readonly accessToken: string;
  readonly refreshToken: string;
  readonly user: AccountUser;
  readonly environment: string;
  /** Of the access token, by the phone's clock. Earlier versions did not keep it, and some services do not say. */
  readonly endsAt?: number;
}

/** The phone as the account service knows it. */
interface DeviceSession {
  readonly deviceId: string;
  readonly registeredUserId: string | null;
  readonly fingerprint?: string;
}

const keys = {
  config: 'orvo.mobile.runtime-config',
  account: 'orvo.mobile.account-session',
  computers: 'orvo.mobile.known-devices',
  device: 'orvo.mobile.device-session',
  leaver: 'orvo.mobile.signed-out',
} as const;

export function createAccountRecords(store: SecureStore) {
  const write = (key: string, record: unknown) => store.set(key, JSON.stringify(record));
  /**
   * A store that cannot be read now fails the read: taken for empty, it would sign the user out and make the phone another one
   * to the account service.
   */
  const readRecord = async (key: string) => {
    const record = parseJson(await store.get(key));
    return isRecord(record) ? record : null;
  };

  return {
    /** As it was saved: readers normalise it. */
    loadRuntimeConfig: () => readRecord(keys.config) as Promise<Partial<PersistedRuntimeConfig> | null>,
    saveRuntimeConfig: (config: RuntimeConfig) => write(keys.config, persistedRuntimeConfig(config)),

    loadAccountSession: () => readRecord(keys.account) as Promise<Partial<AccountSession> | null>,
    saveAccountSession: (session: AccountSession) => write(keys.account, session),
    clearAccountSession: () => store.delete(keys.account),

    /** Environment and id, joined by a dot, of who has signed out; null as soon as somebody has signed in. */
    loadLeaver: () => store.get(keys.leaver),
    saveLeaver: (scope: string) => store.set(keys.leaver, scope),
    clearLeaver: () => store.delete(keys.leaver),

    async loadDeviceSession(): Promise<DeviceSession | null> {
      const session = await readRecord(keys.device);
      return typeof session?.['deviceId'] === 'string' && session['deviceId'] !== '' ? (session as unknown as DeviceSession) : null;
    },
    saveDeviceSession: (session: DeviceSession) => write(keys.device, session),

    async loadKnownDevices(owner: string): Promise<readonly Computer[]> {
      const computers = (await readRecord(keys.computers).catch(() => null))?.[owner];
      return Array.isArray(computers) ? (computers as readonly Computer[]) : [];
    },
    forgetKnownDevices: () => store.delete(keys.computers),
    /** A store that cannot be read fails the save: writing a fresh map would forget the computers of all other accounts. */
    async saveKnownDevices(owner: string, computers: readonly Computer[]): Promise<void> {
      const known = parseJson(await store.get(keys.computers));
      await write(keys.computers, { ...fieldsOf(known), [owner]: computers });
    },
  };
}
