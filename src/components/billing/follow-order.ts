// Asks for an order's fate until it is paid. It rests while the user is in the payment app, and asks at once on return.
import type { Clock } from '../../../lib/clock';
import { isAbort } from '../../../lib/coded-error';
import type { AppState } from '../../platform/app-state/port';
import { isPaymentOrderSettled, readOrder, type PaymentOrder } from './payment-order';

/** From the end of one read to the next. */
const RECHARGE_POLL_INTERVAL_MS = 3000;
/** How many in a row end it. */
const RECHARGE_POLL_MAX_FAILURES = 10;

interface Following {
  readonly read: () => Promise<unknown>;
  readonly clock: Clock;
  readonly appState: AppState;
  readonly onSettled: (order: PaymentOrder) => void;
  readonly onGivenUp: (error: unknown) => void;
}

/** The result ends it; what is still being read then changes nothing. */
export function followOrder({ read, clock, appState, onSettled, onGivenUp }: Following): () => void {
  let stopped = false;
  let reading = false;
  let failures = 0;
  let cancelNext = () => undefined as void;

  const stop = () => {
    stopped = true;
    cancelNext();
    leave();
  };
  /** Answers whether the order has to be asked for again. */
  const judge = async (): Promise<boolean> => {
    try {
      const order = readOrder(await read());
      if (stopped) return false;
      failures = 0;
      if (order === null || !isPaymentOrderSettled(order)) return true;
      stop();
      onSettled(order);
    } catch (error) {
      // A read that something else has ended says nothing of the service.
      if (stopped) return false;
      if (isAbort(error) || ++failures < RECHARGE_POLL_MAX_FAILURES) return true;
      stop();
      onGivenUp(error);
    }
    return false;
  };
  const ask = async () => {
    if (stopped || reading) return;
    reading = true;
    const goesOn = await judge();
    reading = false;
    if (goesOn && appState.current() === 'active') cancelNext = clock.schedule(() => void ask(), RECHARGE_POLL_INTERVAL_MS);
  };
  const leave = appState.subscribe((state) => {
    cancelNext();
    if (state === 'active') void ask();
  });
  void ask();
  return stop;
}
