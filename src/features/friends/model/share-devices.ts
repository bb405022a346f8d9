// Which of the owner's computers a friend is offered.

interface Shareable {
  readonly deviceId: string;
  readonly local: boolean;
  readonly canShare: boolean;
  readonly revoked?: boolean;
}

/** The one at hand if it can be shared, else the first. */
export function defaultShareDevice<Device extends Shareable>(devices: readonly Device[]): Device | undefined {
  const open = devices.filter(({ revoked }) => revoked !== true);
  return open.find(({ local, canShare }) => local && canShare) ?? open[0];
}

export function selectDefaultShareDevices(devices: readonly Shareable[]): readonly string[] {
  const chosen = defaultShareDevice(devices);
  return chosen === undefined ? [] : [chosen.deviceId];
}

export const toggleDeviceSelection = (chosen: readonly string[], device: string): readonly string[] =>
  chosen.includes(device) ? chosen.filter((other) => other !== device) : [...chosen, device];
