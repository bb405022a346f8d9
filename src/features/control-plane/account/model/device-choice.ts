// The computer that the user has chosen, as it is kept for each account.
import { codedError } from '../../../../../lib/coded-error';
import { fieldsOf } from '../../../../../lib/json';

interface DeviceChoice {
  readonly version: 1;
  /** The account, its environment and its services. */
  readonly owner: string;
  readonly deviceId: string;
}

export const DEVICE_CHOICE_INVALID = 'device_choice_invalid';
const LONGEST_ID = 512;

/** Throws when the record is damaged or another owner's. */
export function decodeDeviceChoice(value: unknown, owner: string): DeviceChoice {
  const { version, owner: savedFor, deviceId, ...others } = fieldsOf(value);
  const isValid = version === 1 && savedFor === owner && typeof deviceId === 'string' && Object.keys(others).length === 0;
  if (!isValid || deviceId.trim() === '' || deviceId.length > LONGEST_ID) throw codedError(DEVICE_CHOICE_INVALID);
  return { version, owner, deviceId };
}
