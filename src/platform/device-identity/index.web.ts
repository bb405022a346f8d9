import { secureStore } from '../secure-store';
import type { DeviceIdentity } from './port';

const key = 'browser-id';
let id: Promise<string> | undefined;

async function keptId(): Promise<string> {
  const known = await secureStore.get(key);
  if (known !== null) return known;
  const fresh = crypto.randomUUID().replaceAll('-', '').slice(0, 16);
  await secureStore.set(key, fresh);
  return fresh;
}

export const deviceIdentity: DeviceIdentity = {
  os: 'android',
  osVersion: '15',
  androidId: () => (id ??= keptId()),
  iosVendorId: () => Promise.resolve(null),
};
