// The phone as the account service knows it: an id that lasts as long as the installation, and what tells two phones apart.
import type { Clock } from '../../../../lib/clock';
import { startJob } from '../../../../lib/job';
import { present } from '../../../../lib/json';
import type { Random } from '../../../../lib/random';
import { sha256HexOfText } from '../../../../lib/sha256';
import type { DeviceIdentity } from '../../../platform/device-identity/port';
import type { StorageFacade } from '../storage/storage-facade';
import type { AccountClient } from '../clients/account-client';

interface PhoneIdentityDeps {
  readonly client: Pick<AccountClient, 'registerDeviceSession'>;
  readonly storage: Pick<StorageFacade, 'loadDeviceSession' | 'saveDeviceSession'>;
  readonly device: DeviceIdentity;
  readonly clock: Pick<Clock, 'wall'>;
  readonly random: Random;
  readonly active: () => boolean;
  readonly warnRegistration: (error: unknown) => void;
}

export interface QrDeviceIdentity {
  readonly deviceId: string;
  /** As the user recognises the phone in a list. */
  readonly deviceName: string;
  readonly fingerprint?: string;
}

export function createPhoneIdentity({ client, storage, device, clock, random, active, warnRegistration }: PhoneIdentityDeps) {
  let id: Promise<string> | undefined;

  const start = () => startJob(active, 'runtime_disposed');

  const loadOrMakeId = async () => {
    const job = start();
    const stored = job.take(await storage.loadDeviceSession());
    if (stored !== null) return stored.deviceId;
    const deviceId = `mob_${random().toString(36).slice(2, 10)}${clock.wall().toString(36)}`;
    await storage.saveDeviceSession({ deviceId, registeredUserId: null });
    return deviceId;
  };

  const readFingerprint = async () => {
    const [prefix, hardwareId] = device.os === 'ios' ? ['ios:', device.iosVendorId()] : ['and:', device.androidId()];
    const known = await hardwareId.catch(() => null);
    return known ? prefix + sha256HexOfText(known) : undefined;
  };

  const identity = {
    /** One id, however many ask for it at the same time. */
    async ensureDeviceSessionId(): Promise<string> {
      start();
      const asked = (id ??= loadOrMakeId());
      try {
        return await asked;
      } catch (error) {
        if (id === asked) id = undefined;
        throw error;
      }
    },

    async ensureQrDeviceIdentity(): Promise<QrDeviceIdentity> {
      const job = start();
      const deviceId = job.take(await identity.ensureDeviceSessionId());
      const stored = job.take(await storage.loadDeviceSession());
      const fingerprint = stored?.fingerprint ?? job.take(await readFingerprint());
      if (fingerprint !== undefined && fingerprint !== stored?.fingerprint)
        await storage.saveDeviceSession({ deviceId, registeredUserId: stored?.registeredUserId ?? null, fingerprint });
      const mark = fingerprint === undefined ? '' : ` ·${fingerprint.slice(4, 8)}`;
      return { deviceId, deviceName: `Orvo ${device.os} ${device.osVersion}${mark}`.trim(), ...present({ fingerprint }) };
    },

    /** Enters the phone among the account's devices. Nobody waits for it: what fails is tried again at the next start. */
    async registerCurrentDeviceSession(accountBaseUrl: string, accessToken: string, userId: string): Promise<void> {
      if (accountBaseUrl === '' || !active()) return;
      try {
        const phone = await identity.ensureQrDeviceIdentity();
        await client.registerDeviceSession(accountBaseUrl, accessToken, { ...phone, platform: device.os });
        const { deviceId, fingerprint } = phone;
        if (active()) await storage.saveDeviceSession({ deviceId, registeredUserId: userId, ...present({ fingerprint }) });
      } catch (error) {
        warnRegistration(error);
      }
    },
  };
  return identity;
}
export type PhoneIdentity = ReturnType<typeof createPhoneIdentity>;
