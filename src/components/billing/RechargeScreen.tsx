import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import { createPurchaseStore } from '../../platform/purchases';
import { useOrvoStore } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { IapRechargePanel } from './app-store/IapRechargePanel';
import { RechargeScreenInner } from './RechargeScreenInner';

/** Buying credits, through the phone's own store where it has to be. Whoever signs in next begins anew. */
export function RechargeScreen() {
  useSurfaceTag('recharge');
  const owner = useOrvoStore((state) => snapshotOwnerFromState(state, 'cloud'));
  const back = useSafeBack();
  return createPurchaseStore === null ? (
    <RechargeScreenInner key={owner} onBack={back} />
  ) : (
    <IapRechargePanel key={owner} createStore={createPurchaseStore} onBack={back} />
  );
}
