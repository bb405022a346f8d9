import type { DeviceIdentity } from './port';

/** A phone that a test describes. */
export function createMemoryDeviceIdentity(
  phone: Partial<Pick<DeviceIdentity, 'os' | 'osVersion'>> & { readonly id?: string | null } = {},
): DeviceIdentity {
  const { os = 'android', osVersion = '15', id = '9f2c4d7a1b3e5f60' } = phone;
  return {
    os,
    osVersion,
    androidId: () => Promise.resolve(os === 'android' ? id : null),
    iosVendorId: () => Promise.resolve(os === 'ios' ? id : null),
  };
}
