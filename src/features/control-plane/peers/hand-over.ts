// Moves the line of events from a relayed data channel to the computer in the home network. It confirms up to where it has told
// the phone everything, so that nothing is lost between the two.
import { fieldsOf } from '../../../../lib/json';
import type { RequestBudget } from '../../../../lib/request-budget';
import type { CloudTransport } from '../clients/cloud-transport';
import type { ResumePoint } from '../realtime/model/realtime-frame';

const ATTEMPTS = 2;
const ATTEMPT_LIMIT_MS = 1500;

interface HandOver {
  readonly lanBaseUrl: string;
  readonly lanTicket: string;
  readonly phoneId: string;
  /** The number of the data channel's route. */
  readonly generation: number;
  readonly from: ResumePoint;
}

/** Answers whether the computer has confirmed it. */
export const createHandOver =
  (send: CloudTransport['boundedFetch']) =>
  async ({ lanBaseUrl, lanTicket, phoneId, generation, from }: HandOver, budget: RequestBudget): Promise<boolean> => {
    const cursor = { boot: from.boot, seq: from.lastSeq };
    const request = {
      method: 'POST',
      headers: { Authorization: `Bearer ${lanTicket}`, 'Content-Type': 'application/json' },
      body: JSON.stringify({ phoneDeviceId: phoneId, generation, cursor }),
      signal: budget.signal,
    };
    for (let attempt = 0; attempt < ATTEMPTS && !budget.signal.aborted; attempt++) {
      try {
        const limit = Math.min(ATTEMPT_LIMIT_MS, budget.remaining());
        const { status, text } = await send(`${lanBaseUrl}/agent/auth/lan/handover`, request, limit);
        if (status >= 500) continue;
        if (status < 200 || status > 299) return false;
        const confirmed = fieldsOf(JSON.parse(text));
        const { boot, seq } = fieldsOf(confirmed['cursor']);
        return confirmed['generation'] === generation && boot === cursor.boot && seq === cursor.seq;
      } catch {
        // Lost on the way: once more.
      }
    }
    return false;
  };
