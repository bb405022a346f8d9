import { useOrvoStore } from '../../features/control-plane/runtime/store';
import type { AccountForms } from '../account/account-forms';
import type { LoginActions } from '../account/use-sign-in';
import type { DeviceCardProps } from '../profile/DeviceCard';
import type { GlobalHealthSourceProps } from '../status/GlobalHealthSource';
import type { StoreOf } from './store-of';

type ActionsOf<Props extends { readonly store: { getState(): unknown } }> = ReturnType<Props['store']['getState']>;

/**
 * The store with everything that the pages call. The actions of the account and of its computers join the store with their
 * services; from then on `useOrvoStore` fits here by itself. Until then a login says that it cannot be done.
 */
export const appStore = useOrvoStore as unknown as StoreOf<LoginActions & ActionsOf<DeviceCardProps> & ActionsOf<GlobalHealthSourceProps>>;

const notThereYet = () => Promise.reject(new Error('account_client_missing'));

export const accountForms: AccountForms = {
  sendLoginCode: notThereYet,
  sendResetPasswordCode: notThereYet,
  resetPassword: notThereYet,
};
