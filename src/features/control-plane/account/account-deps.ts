// What signing in, signing out and renewing tokens have in common.
import type { SerialQueue } from '../../../../lib/serial-queue';
import type { TransitionResult } from '../../../../lib/transition';
import type { RuntimeConfig, RuntimeConfigNormalizer } from '../core/runtime-config';
import type { Guard } from '../core/state-domain';
import type { Notice, RuntimeData } from '../core/state';
import type { StorageFacade } from '../storage/storage-facade';
import type { AccountClient } from '../clients/account-client';
import type { DeviceChoiceService } from './device-choice';
import type { DeviceRoster } from './device-roster';
import type { AccountTokens } from '../clients/model/account-replies';
import type { AccountUser } from './model/account-user';
import type { PhoneIdentity } from './phone-identity';

export interface AccountDeps {
  readonly client: Pick<AccountClient, 'sendLoginCode' | 'loginByPassword' | 'loginByCode' | 'getProfile' | 'refreshSession'>;
  readonly storage: Pick<
    StorageFacade,
    'loadAccountSession' | 'saveAccountSession' | 'clearAccountSession' | 'loadRuntimeConfig' | 'saveRuntimeConfig'
  >;
  /** Everything that writes the saved login goes through it, one piece of work after another. */
  readonly writes: SerialQueue;
  readonly normalizeConfig: RuntimeConfigNormalizer;
  readonly read: () => RuntimeData;
  readonly active: () => boolean;
  /** Changes with every login and logout. */
  readonly login: () => number;
  readonly commits: AccountCommits;
  readonly phone: Pick<PhoneIdentity, 'ensureDeviceSessionId' | 'registerCurrentDeviceSession'>;
  readonly devices: Pick<DeviceRoster, 'refreshAvailableDevices'> &
    Pick<DeviceChoiceService, 'restoreAccountDeviceChoice' | 'connectSelectedDevice' | 'retryDeviceSelection'>;
}

/** Each is one change of the store, with all that it means for the other domains. */
export interface AccountCommits {
  acceptLogin(tokens: AccountTokens, user: AccountUser, config: RuntimeConfig, guard: Guard): Promise<TransitionResult>;
  renewTokens(tokens: AccountTokens, guard: Guard): Promise<TransitionResult>;
  /** Before the saved login is removed: all work for the account stops. */
  beginLogout(guard: Guard): Promise<TransitionResult>;
  /** `notice`: why, when the user did not ask for it. */
  completeLogout(notice: string | null): Promise<TransitionResult>;
  refuseFirstLogin(notice: string, guard: Guard): Promise<TransitionResult>;
  notice(text: string | null, guard: Guard, kind?: Notice['kind']): void;
}
