import { getAndroidId, getIosIdForVendorAsync } from 'expo-application';
import { osVersion } from 'expo-device';
import { Platform } from 'react-native';
import type { DeviceIdentity } from './port';

const os = Platform.OS === 'ios' ? 'ios' : 'android';

export const deviceIdentity: DeviceIdentity = {
  os,
  osVersion: osVersion ?? '',
  androidId: async () => (os === 'android' ? getAndroidId() : null),
  iosVendorId: async () => (os === 'ios' ? getIosIdForVendorAsync() : null),
};
