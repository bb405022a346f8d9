/** What kind of phone this is and which one. In the browser it reads as an Android phone with a random id that is kept. */
export interface DeviceIdentity {
  readonly os: 'android' | 'ios';
  readonly osVersion: string;
  androidId(): Promise<string | null>;
  iosVendorId(): Promise<string | null>;
}
