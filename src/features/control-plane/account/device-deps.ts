// What the services around the account's computers have in common.
import type { Job } from '../../../../lib/job';
import { startJob } from '../../../../lib/job';
import type { Command, TransitionResult } from '../../../../lib/transition';
import { deviceChoiceOwner } from '../core/owner-keys';
import type { RuntimeData } from '../core/state';
import type { DeviceState } from './model/device-state';

export interface DeviceDeps {
  readonly device: Omit<DeviceState, 'registration' | 'applyLocal'>;
  readonly read: () => RuntimeData;
  readonly active: () => boolean;
  /** Changes with every login and logout. */
  readonly login: () => number;
  readonly commits: DeviceCommits;
}

/** Each makes one change of the store out of the command and what goes with it in other domains. */
export interface DeviceCommits {
  /** With `notice` the app tells it too; null takes away what was told. */
  discovery(command: Command, notice?: string | null): Promise<TransitionResult>;
  /** The choice of an earlier run is back; nothing of it works yet. */
  restoredChoice(command: Command, workspacePath: string): Promise<TransitionResult>;
  /** The user has chosen: everything that works with the computer before stops. */
  choice(command: Command, workspacePath: string): Promise<TransitionResult>;
  failedChoice(command: Command, notice: string): Promise<TransitionResult>;
}

export interface OwnerJob extends Job {
  /** Under which the choice of a computer is kept. */
  readonly owner: string;
}

export const OWNER_CHANGED = 'device_choice_owner_changed';

/** Work for the account that is signed in now; null when there is none, or its services are unknown. */
export function startOwnerJob({ device, read, active, login }: DeviceDeps): OwnerJob | null {
  const { runtimeConfig, accountUser } = read();
  const owner = deviceChoiceOwner({ ...runtimeConfig, accountId: accountUser?.id ?? null });
  if (owner === null || !active()) return null;
  const [began, changes] = [login(), device.accountChanges()];
  return { owner, ...startJob(() => active() && login() === began && device.accountChanges() === changes, OWNER_CHANGED) };
}
