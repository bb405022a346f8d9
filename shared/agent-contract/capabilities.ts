// The optional abilities of the link between phone and computer, and who must have each before it is used.
import { entryOf } from '../../lib/records';

export const CAPABILITY_CONTRACT = 'mobile-v4.p0.capabilities';
export const CAPABILITY_VERSION = 1;

/** The phone, the engine on the computer, and the cloud's link service. */
export const ROLES = ['phone', 'pc', 'control'] as const;
export type Role = (typeof ROLES)[number];

export const CAPABILITY_PARTICIPANTS = {
  logEpoch: ['phone', 'pc'],
  trickle: ['phone', 'pc'],
  trickleFromAnswer: ['phone', 'pc'],
  iceRestart: ['phone', 'pc'],
  secondPeer: ['phone', 'pc'],
  dcChunks: ['phone', 'pc'],
  relayControl: ['phone', 'pc', 'control'],
  turnUris: ['phone', 'pc', 'control'],
  turnTls: ['phone', 'control'],
  controlWs: ['phone', 'pc', 'control'],
  snapshotReceipt: ['phone', 'pc', 'control'],
  readCutPrefix: ['phone', 'pc', 'control'],
  readinessLayers: ['phone', 'pc'],
  platformPorts: ['phone', 'pc'],
  telemetryLink: ['phone', 'pc', 'control'],
  telemetryDeleteSelf: ['phone', 'control'],
} as const satisfies Readonly<Record<string, readonly Role[]>>;

export type Capability = keyof typeof CAPABILITY_PARTICIPANTS;

export const participantsOf = (name: string): readonly Role[] | undefined => entryOf<readonly Role[]>(CAPABILITY_PARTICIPANTS, name);

/** Whether phone and computer can agree on it without the cloud. */
export function cloudIndependent(name: string): boolean {
  return participantsOf(name)?.includes('control') === false;
}
