import { useEffect, useRef, useState } from 'react';
import type { PurchaseStore } from '../../../platform/purchases/port';
import { makeStyles } from '../../../theme/make-styles';
import { useOrvoStore } from '../../shell/app-core';
import { Button } from '../../ui/Button';
import { NoteBox } from '../../ui/NoteBox';
import { PackPicker } from '../PackPicker';
import { PaymentOrderLookup } from '../PaymentOrderLookup';
import { RechargePage } from '../RechargePage';
import { SuccessPanel } from '../SuccessPanel';
import { appStoreTexts as texts, rechargeTexts } from '../texts';
import { createCreditService } from './credit-service';
import { createIapRechargeController, initialIapPanelState, type IapRechargeController } from './iap-recharge';

/** Buying credits where the App Store takes the money. */
export function IapRechargePanel({ createStore, onBack }: { readonly createStore: () => PurchaseStore; readonly onBack: () => void }) {
  const styles = useStyles();
  const ask = useOrvoStore((state) => state.askAccount);
  const write = useOrvoStore((state) => state.writeAccount);
  const isSignedIn = useOrvoStore((state) => Boolean(state.accountAccessToken));
  const [state, setState] = useState(initialIapPanelState);
  const controller = useRef<IapRechargeController>(null);
  useEffect(() => {
    const own = createIapRechargeController({ store: createStore(), ...createCreditService({ ask, write }) }, setState);
    controller.current = own;
    void own.load();
    return own.dispose;
  }, [createStore, ask, write, isSignedIn]);

  const { phase, loading, busy, error, retryable, notice, rows, selectedProductId, balance, credited, reviewOrderId } = state;
  const selected = rows.find(({ id }) => id === selectedProductId) ?? null;
  const canRetry = retryable && busy === null;
  const retry = () => void controller.current?.retry();
  return (
    <RechargePage onBack={onBack}>
      {notice !== null && <NoteBox role="alert" kind="notice" text={notice} />}
      {phase === 'done' ? (
        <SuccessPanel
          creditedPoints={credited}
          bonusPoints={0}
          balance={balance}
          onBackToProfile={onBack}
          onRechargeAgain={() => void controller.current?.rechargeAgain()}
        />
      ) : (
        <>
          <PackPicker
            balance={balance}
            note={texts.packsNote}
            packs={rows}
            chosen={selected}
            loading={loading}
            error={rows.length === 0 ? error : null}
            onChoose={({ id }) => controller.current?.select(id)}
            onRetry={canRetry ? retry : null}
          />
          {error !== null && rows.length > 0 && (
            <NoteBox role="alert" kind="error" text={error}>
              {canRetry && <Button kind="secondary" size="small" label={rechargeTexts.retry} onPress={retry} />}
            </NoteBox>
          )}
          <Button
            label={busy ?? (selected === null ? rechargeTexts.chooseFirst : texts.buy(selected.price))}
            busy={busy !== null}
            disabled={selected === null || loading}
            onPress={() => void controller.current?.purchase()}
            style={styles.buy}
          />
        </>
      )}
      {isSignedIn && <PaymentOrderLookup key={reviewOrderId} orderId={reviewOrderId ?? undefined} />}
    </RechargePage>
  );
}

const useStyles = makeStyles(({ spacing }) => ({ buy: { marginTop: spacing.sm } }));
