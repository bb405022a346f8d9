import type { DeviceIdentity } from './port';

export const createMemoryDeviceIdentity = (): DeviceIdentity => ({
  os: 'android',
  osVersion: '15',
  androidId: () => Promise.resolve('9f2c4d7a1b3e5f60'),
  iosVendorId: () => Promise.resolve(null),
});
