import { CodedError } from '../../../lib/coded-error';

/**
 * - `mobile_sync_unsupported`: an engine that does not speak the contract; callers fall back to the older reads
 * - `mobile_sync_version`: a later version of it
 * - `mobile_sync_shape`: anything else that breaks a rule
 */
type MobileSyncErrorCode = 'mobile_sync_unsupported' | 'mobile_sync_version' | 'mobile_sync_shape';

export class MobileSyncContractError extends CodedError {
  constructor(code: MobileSyncErrorCode) {
    super(code);
    this.name = 'MobileSyncContractError';
  }
}
