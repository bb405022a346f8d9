// Asks the service how an order stands, the one in hand or one whose number is typed in.
import { useEffect, useRef, useState } from 'react';
import { snapshotOwnerFromState } from '../../features/control-plane/core/snapshot-owner';
import { useCore } from '../shell/app-core';
import { failureWords } from './failure-words';
import { paymentOrderStatusText, readOrder } from './payment-order';
import { lookupTexts as texts } from './texts';

export function useOrderLookup(orderId: string | undefined) {
  const { store, accountClient } = useCore();
  const [typed, setTyped] = useState('');
  const [message, setMessage] = useState('');
  const [busy, setBusy] = useState(false);
  /** What was asked under an earlier number is dropped. */
  const generation = useRef(0);
  useEffect(
    () => () => {
      generation.current++;
    },
    [],
  );
  const id = (orderId ?? typed).trim();

  const lookup = async () => {
    const state = store.getState();
    const owner = snapshotOwnerFromState(state, 'cloud');
    const { accountAccessToken: token, accountUser, runtimeConfig } = state;
    if (owner === null || !token || id === '' || busy) return;
    const current = ++generation.current;
    const isCurrent = () => current === generation.current && snapshotOwnerFromState(store.getState(), 'cloud') === owner;
    setBusy(true);
    setMessage('');
    let answer: string;
    try {
      const order = readOrder(await accountClient().getPaymentOrder(runtimeConfig.accountBaseUrl, token, id));
      answer = order?.id === id && order.userId === accountUser?.id ? paymentOrderStatusText(order) : texts.notYours;
    } catch (error) {
      answer = failureWords(error, texts.failed, true) ?? texts.failed;
    }
    if (!isCurrent()) return;
    setMessage(answer);
    setBusy(false);
  };

  return {
    id,
    typed,
    message,
    busy,
    say: setMessage,
    lookup: () => void lookup(),
    type(text: string) {
      generation.current++;
      setTyped(text);
      setMessage('');
      setBusy(false);
    },
  };
}
