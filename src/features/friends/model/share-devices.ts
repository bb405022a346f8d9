// Which of the owner's computers a friend can get.

interface Shareable {
  readonly deviceId: string;
  /** The one through which the phone is connected. */
  readonly local: boolean;
  readonly canShare: boolean;
  readonly revoked?: boolean;
}

/** A computer opens itself and no other. */
export const isShareable = ({ local, canShare, revoked }: Shareable): boolean => local && canShare && revoked !== true;

export const selectDefaultShareDevices = (devices: readonly Shareable[]): readonly string[] =>
  devices.filter(isShareable).map(({ deviceId }) => deviceId);

export const toggleDeviceSelection = (chosen: readonly string[], device: string): readonly string[] =>
  chosen.includes(device) ? chosen.filter((other) => other !== device) : [...chosen, device];
