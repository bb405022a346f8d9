import { useOrvoStore } from '../../features/control-plane/runtime/store';
import type { AccountForms } from '../account/account-forms';
import type { LoginActions } from '../account/use-sign-in';
import type { DeviceCardProps } from '../profile/DeviceCard';
import type { GlobalHealthSourceProps } from '../status/GlobalHealthSource';
import type { StoreOf } from './store-of';

type StateOf<Store extends { getState(): unknown }> = ReturnType<Store['getState']>;

// INTERIM: the account and device actions are on their way.
export const appStore = useOrvoStore as unknown as StoreOf<
  LoginActions & StateOf<DeviceCardProps['store']> & StateOf<GlobalHealthSourceProps['store']>
> & { getState(): { hydrate(): Promise<void> } };

const later = () => Promise.reject(new Error('later'));
export const accountForms: AccountForms = { sendLoginCode: later, sendResetPasswordCode: later, resetPassword: later };
