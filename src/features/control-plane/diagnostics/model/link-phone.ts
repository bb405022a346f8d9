// What every report says of the app and the phone that it runs on.
import type { RecordOrigin } from '../../../../../shared/link-telemetry/link-record';
import type { AppConfig } from '../../../../platform/app-config/port';
import type { DeviceIdentity } from '../../../../platform/device-identity/port';
import { buildStampOf } from '../../core/build-stamp';

const LONGEST_VERSION = 40;

export type LinkPhone = Pick<RecordOrigin, 'app_ver' | 'platform' | 'os_major'>;

export function linkPhoneOf(
  app: Pick<AppConfig, 'version' | 'buildStamp'>,
  { os, osVersion }: Pick<DeviceIdentity, 'os' | 'osVersion'>,
): LinkPhone {
  const version = `${app.version || '0'}+${buildStampOf(app)}`.replace(/[^\w.+()-]+/g, '.').slice(0, LONGEST_VERSION);
  const [major = ''] = osVersion.split('.');
  return { app_ver: version, platform: os, ...(/^\d{1,3}$/.test(major) ? { os_major: major } : {}) };
}
