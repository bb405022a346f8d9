import { codedError } from '../../../../../lib/coded-error';

/** The computer does not know the phone's ticket. */
export const TICKET_REFUSED = 'signal_ticket_refused';

/** Nobody there, too late, too often: the ticket may be good. */
const OTHER_REFUSALS: readonly number[] = [404, 408, 429];
export const refusesTicket = (status: number): boolean => status >= 400 && status < 500 && !OTHER_REFUSALS.includes(status);

/** What a computer answers to an offer, whichever way that went; fails when it refuses. */
export function signalReply({ status, body }: { readonly status: number; readonly body: unknown }): unknown {
  if (refusesTicket(status)) throw codedError(TICKET_REFUSED);
  if (status < 200 || status > 299) throw codedError('signal_refused');
  return body;
}
