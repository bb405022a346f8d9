import { useEffect, useRef, useState } from 'react';
import { ScrollView, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { useStore } from 'zustand';
import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import { appState } from '../../platform/app-state';
import { clock } from '../../platform/clock';
import { makeStyles } from '../../theme/make-styles';
import { useApp, useCore } from '../shell/app-core';
import { TitledPage } from '../shell/TitledPage';
import { useKeyboardDock } from '../shell/use-keyboard-dock';
import { useSafeBack } from '../shell/use-safe-back';
import { useSurfaceTag } from '../shell/use-surface-tag';
import { PaymentOrderLookup } from './PaymentOrderLookup';
import { PollStopped } from './PollStopped';
import { ProductPicker } from './ProductPicker';
import { QrPaymentPanel } from './QrPaymentPanel';
import { createRecharge } from './recharge';
import { SuccessPanel } from './SuccessPanel';
import { rechargeTexts as texts } from './texts';

/** Buying credits. Whoever signs in next begins anew. */
export function RechargeScreen() {
  useSurfaceTag('recharge');
  const owner = useApp((state) => snapshotOwnerFromState(state, 'cloud'));
  return <RechargeScreenInner key={owner} />;
}

function RechargeScreenInner() {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  const back = useSafeBack();
  const { accountClient } = useCore();
  const baseUrl = useApp((state) => state.runtimeConfig.accountBaseUrl);
  const token = useApp((state) => state.accountAccessToken ?? '');
  const [recharge] = useState(() => createRecharge({ client: accountClient, clock, appState }));
  useEffect(() => recharge.open(baseUrl, token), [recharge, baseUrl, token]);
  const state = useStore(recharge.state);
  const { phase, order, pollError } = state;

  const { host, onLayout, keyboardOpen, keyboardBottom } = useKeyboardDock(0);
  const scroll = useRef<ScrollView>(null);
  useEffect(() => {
    // Only the field at the page's end can have called it.
    if (keyboardOpen) scroll.current?.scrollToEnd({ animated: true });
  }, [keyboardOpen, keyboardBottom]);

  const lookup = token !== '' && <PaymentOrderLookup key={`${phase} ${order?.id}`} orderId={order?.id} />;
  return (
    <TitledPage centred title={texts.title} onBack={back}>
      <View ref={host} onLayout={onLayout} style={styles.body}>
        <ScrollView
          ref={scroll}
          keyboardShouldPersistTaps="handled"
          showsVerticalScrollIndicator={false}
          style={{ marginBottom: keyboardBottom }}
          contentContainerStyle={[styles.content, { paddingBottom: keyboardOpen ? 12 : bottom + 24 }]}
        >
          {phase === 'pick' || order === null ? (
            <>
              <ProductPicker state={state} recharge={recharge} />
              {lookup}
            </>
          ) : (
            <>
              {lookup}
              {phase === 'qr' && pollError !== null && <PollStopped reason={pollError} />}
              {phase === 'qr' ? (
                <QrPaymentPanel
                  order={order}
                  channel={state.channel}
                  waiting={pollError === null}
                  onCancel={recharge.leaveOrder}
                  onBack={back}
                />
              ) : (
                <SuccessPanel
                  creditedPoints={order.points}
                  bonusPoints={state.product?.bonusPoints ?? 0}
                  balance={state.balance}
                  onBackToProfile={back}
                  onRechargeAgain={() => {
                    recharge.leaveOrder();
                    recharge.reload();
                  }}
                />
              )}
            </>
          )}
        </ScrollView>
      </View>
    </TitledPage>
  );
}

const useStyles = makeStyles(({ spacing }) => ({
  body: { flex: 1 },
  content: { flexGrow: 1, width: '100%', maxWidth: 560, alignSelf: 'center', gap: spacing.md, paddingTop: spacing.sm },
}));
