import { router, useFocusEffect } from 'expo-router';
import { useCallback } from 'react';
import { SignedIn } from '../account/SignedIn';
import { Recharge, Statement } from '../billing/billing-pages';
import { useOrvoStore, useCore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { useAhead } from '../shell/lazy-page';
import { BUILD_STAMP, useOpenFailureHistory, websiteUrl } from '../shell/open';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { ProfilePage } from './ProfilePage';
import { useBalance } from './use-balance';

const open = (path: '/recharge' | '/billing' | '/diagnostics') => () => {
  router.push(path);
};

/** The account's page; to a signed-out user, the way in. */
export function ProfileScreen() {
  const { store } = useCore();
  const accountId = useOrvoStore((state) => state.accountUser?.id);
  useSurfaceTag('profile');
  const back = useSafeBack();
  const openFailureHistory = useOpenFailureHistory();
  const balance = useBalance();
  useAhead(Recharge);
  useAhead(Statement);
  useFocusEffect(
    useCallback(() => {
      const { powerSaveLevel, availableDevices, refreshAvailableDevices } = store.getState();
      if (accountId !== undefined && (powerSaveLevel !== 'saver' || availableDevices.length === 0)) void refreshAvailableDevices();
    }, [store, accountId]),
  );
  return (
    <SignedIn>
      <ProfilePage
        balance={{ ...balance, onRecharge: open('/recharge'), onStatement: open('/billing') }}
        buildStamp={BUILD_STAMP}
        websiteUrl={websiteUrl}
        onBack={back}
        onDiagnostics={open('/diagnostics')}
        onFailureHistory={openFailureHistory}
      />
    </SignedIn>
  );
}
