// Asks the service how an order stands, the one in hand or one whose number is typed in.
import { useState } from 'react';
import { fieldsOf } from '../../../lib/json';
import { lastingRead } from '../../../lib/lasting-read';
import { failureText } from '../../features/control-plane/core/failure-text';
import { usePress } from '../page-work/use-press';
import { useOrvoStore, useCore } from '../shell/app-core';
import { paymentOrderStatusText, readOrder } from './payment-order';
import { lookupTexts as texts } from './texts';

export function useOrderLookup(orderId: string | undefined) {
  const { store } = useCore();
  const askAccount = useOrvoStore((state) => state.askAccount);
  const [typed, setTyped] = useState('');
  const [message, setMessage] = useState('');
  const { busy, press, drop } = usePress<'lookup'>();
  const id = (orderId ?? typed).trim();

  const lookup = async () => {
    if (id === '' || busy !== null) return;
    setMessage('');
    const ask = () => askAccount((calls) => calls.getPaymentOrder(id));
    await press('lookup', (signal) => lastingRead(ask, () => signal.aborted), {
      done(reply) {
        const order = readOrder(reply);
        const isOwn = order?.id === id && order.userId === store.getState().accountUser?.id;
        setMessage(isOwn ? paymentOrderStatusText(order) : texts.notYours);
      },
      failed(error) {
        // Most likely a slip in the number.
        setMessage(fieldsOf(error)['status'] === 404 ? texts.notYours : failureText(error, texts.failed));
      },
    });
  };

  return {
    id,
    typed,
    message,
    busy: busy !== null,
    say: setMessage,
    lookup: () => void lookup(),
    type(text: string) {
      drop();
      setTyped(text);
      setMessage('');
    },
  };
}
