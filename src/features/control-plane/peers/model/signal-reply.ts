import { codedError } from '../../../../../lib/coded-error';

/** The computer does not know the phone's ticket. */
export const TICKET_REFUSED = 'signal_ticket_refused';

/** What a computer answers to an offer, whichever way that went; fails when it refuses. */
export function signalReply({ status, body }: { readonly status: number; readonly body: unknown }): unknown {
  if (status === 401 || status === 403) throw codedError(TICKET_REFUSED);
  if (status < 200 || status > 299) throw codedError('signal_refused');
  return body;
}
