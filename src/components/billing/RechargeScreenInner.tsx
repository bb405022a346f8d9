import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { appState } from '../../platform/app-state';
import { clock } from '../../platform/clock';
import { useOrvoStore, useCore } from '../shell/app-core';
import { NoteBox } from '../ui/NoteBox';
import { PaymentOrderLookup } from './PaymentOrderLookup';
import { ProductPicker } from './ProductPicker';
import { QrPaymentPanel } from './QrPaymentPanel';
import { createRecharge } from './recharge';
import { RechargePage } from './RechargePage';
import { SuccessPanel } from './SuccessPanel';
import { rechargeTexts as texts } from './texts';

/** Buying credits by a code that a payment app reads. */
export function RechargeScreenInner({ onBack }: { readonly onBack: () => void }) {
  const core = useCore();
  const baseUrl = useOrvoStore((state) => state.runtimeConfig.accountBaseUrl);
  const token = useOrvoStore((state) => state.accountAccessToken ?? '');
  const [recharge] = useState(() => createRecharge({ account: core, clock, appState }));
  useEffect(() => recharge.open(baseUrl, token), [recharge, baseUrl, token]);
  const state = useStore(recharge.state);
  const { phase, order, pollError } = state;

  const lookup = token !== '' && <PaymentOrderLookup key={`${phase} ${order?.id}`} orderId={order?.id} />;
  return (
    <RechargePage onBack={onBack}>
      {phase === 'pick' || order === null ? (
        <>
          <ProductPicker state={state} recharge={recharge} />
          {lookup}
        </>
      ) : (
        <>
          {lookup}
          {phase === 'qr' && pollError !== null && (
            <NoteBox role="alert" kind="error" text={texts.stopped(pollError)} hint={texts.stoppedHint} />
          )}
          {phase === 'qr' ? (
            <QrPaymentPanel
              order={order}
              channel={state.channel}
              waiting={pollError === null}
              onCancel={recharge.leaveOrder}
              onBack={onBack}
            />
          ) : (
            <SuccessPanel
              creditedPoints={order.points}
              bonusPoints={state.product?.bonusPoints ?? 0}
              balance={state.balance}
              onBackToProfile={onBack}
              onRechargeAgain={() => {
                recharge.leaveOrder();
                recharge.reload();
              }}
            />
          )}
        </>
      )}
    </RechargePage>
  );
}
