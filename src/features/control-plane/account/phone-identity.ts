// The phone as the account service knows it: an id that lasts as long as the installation, and what tells two phones apart.
import { startJob } from '../../../../lib/job';
import { present } from '../../../../lib/json';
import { sha256HexOfText } from '../../../../lib/sha256';
import type { Core } from '../runtime/core';

interface QrDeviceIdentity {
  readonly deviceId: string;
  /** As the user recognises the phone in a list. */
  readonly deviceName: string;
  readonly fingerprint?: string;
}

export function createPhoneIdentity({ deps, calls, active }: Core) {
  const { storage, warn } = deps;
  const { device, clock, random } = deps.platform;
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
        await calls.account.registerDeviceSession(accountBaseUrl, accessToken, { ...phone, platform: device.os });
        const { deviceId, fingerprint } = phone;
        if (active()) await storage.saveDeviceSession({ deviceId, registeredUserId: userId, ...present({ fingerprint }) });
      } catch (error) {
        warn('设备会话自注册失败（不阻塞登录，下次启动重试）', error);
      }
    },
  };
  return identity;
}
