import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import { createPurchaseStore } from '../../platform/purchases';
import { useApp } from '../shell/app-core';
import { useSafeBack } from '../shell/back/use-safe-back';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { IapRechargePanel } from './app-store/IapRechargePanel';
import { QrRecharge } from './QrRecharge';

/** Buying credits, through the phone's own store where it has to be. Whoever signs in next begins anew. */
export function RechargeScreen() {
  useSurfaceTag('recharge');
  const owner = useApp((state) => snapshotOwnerFromState(state, 'cloud'));
  const back = useSafeBack();
  return createPurchaseStore === null ? (
    <QrRecharge key={owner} onBack={back} />
  ) : (
    <IapRechargePanel key={owner} createStore={createPurchaseStore} onBack={back} />
  );
}
