// Which of the owner's computers a friend is offered.

interface Shareable {
  readonly deviceId: string;
  readonly local: boolean;
  readonly canShare: boolean;
  readonly revoked?: boolean;
}

export function selectDefaultShareDevices(devices: readonly Shareable[]): readonly string[] {
  const open = devices.filter(({ revoked }) => revoked !== true);
  const chosen = open.find(({ local, canShare }) => local && canShare) ?? open[0];
  return chosen === undefined ? [] : [chosen.deviceId];
}

export const toggleDeviceSelection = (chosen: readonly string[], device: string): readonly string[] =>
  chosen.includes(device) ? chosen.filter((other) => other !== device) : [...chosen, device];
