// Work for the account that is signed in, which ends with its login and with another account in its place.
import { startJob, type Job } from '../../../../lib/job';
import { deviceChoiceOwner } from '../core/owner-keys';
import { identityOf } from '../core/snapshot-owner';
import type { Core } from '../runtime/core';

export interface OwnerJob extends Job {
  /** Under which the choice of a computer is kept. */
  readonly owner: string;
}

export const OWNER_CHANGED = 'device_choice_owner_changed';

/** Null when nobody is signed in, or the account's services are unknown. */
export function startOwnerJob({ domains: { device }, read, active, authentication }: Core): OwnerJob | null {
  const owner = deviceChoiceOwner(identityOf(read()));
  if (owner === null || !active()) return null;
  const [began, changes] = [authentication.read(), device.accountChanges()];
  return {
    owner,
    ...startJob(() => active() && authentication.read() === began && device.accountChanges() === changes, OWNER_CHANGED),
  };
}
