import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { appState } from '../../platform/app-state';
import { clock } from '../../platform/clock';
import { useOrvoStore } from '../shell/app-core';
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
  const ask = useOrvoStore((state) => state.askAccount);
  const write = useOrvoStore((state) => state.writeAccount);
  const isSignedIn = useOrvoStore((state) => Boolean(state.accountAccessToken));
  const [recharge] = useState(() => createRecharge({ account: { ask, write }, clock, appState }));
  useEffect(() => recharge.open(), [recharge, isSignedIn]);
  const state = useStore(recharge.state);
  const { phase, order, pollError } = state;

  const lookup = isSignedIn && <PaymentOrderLookup key={`${phase} ${order?.id}`} orderId={order?.id} />;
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
