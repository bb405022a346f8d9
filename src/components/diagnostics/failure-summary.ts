// How often the phone's connections failed in the last seven days, as the link service has counted them.
import { HOUR } from '../../../lib/clock';
import { codedError } from '../../../lib/coded-error';
import { withoutEnd } from '../../../lib/cut-text';
import { fieldsOf, isWhole } from '../../../lib/json';
import type { Http } from '../../platform/http/port';

const WEEK = 168 * HOUR;

interface FailureHour {
  readonly hour: number;
  readonly attempts: number;
  readonly failures: number;
}

export interface FailureSummary {
  readonly from: number;
  readonly to: number;
  readonly attempts: number;
  readonly failures: number;
  /** One for each hour that the week touches, in order. */
  readonly hours: readonly FailureHour[];
}

/** The reply as a whole, or null: numbers that contradict each other would be shown as facts. */
export function summaryFrom(value: unknown): FailureSummary | null {
  const { from, to, attempts, failures, hours } = fieldsOf(value);
  if (!isWhole(from) || !isWhole(to) || to - from !== WEEK || !Array.isArray(hours)) return null;
  const first = Math.floor(from / HOUR) * HOUR;
  if (hours.length !== Math.ceil((to - first) / HOUR)) return null;
  const sum = { attempts: 0, failures: 0 };
  for (const [at, entry] of hours.entries()) {
    const slot = fieldsOf(entry);
    if (slot['hour'] !== first + at * HOUR || !isWhole(slot['attempts']) || !isWhole(slot['failures'])) return null;
    if (slot['failures'] > slot['attempts']) return null;
    sum.attempts += slot['attempts'];
    sum.failures += slot['failures'];
  }
  return sum.attempts === attempts && sum.failures === failures ? (value as FailureSummary) : null;
}

/** Fails with "session_expired" when the service no longer knows the user. */
export async function readOwnFailureSummary(
  http: Http,
  accountBaseUrl: string,
  token: string,
  signal: AbortSignal,
): Promise<FailureSummary> {
  const reply = await http.request({
    url: `${withoutEnd(accountBaseUrl, '/')}/link/v1/me/metrics/failure-summary`,
    method: 'GET',
    headers: { Accept: 'application/json', Authorization: `Bearer ${token}` },
    // The token is for this service alone.
    refuseRedirects: true,
    signal,
  });
  if (reply.status === 401) throw codedError('session_expired');
  if (reply.status < 200 || reply.status > 299) throw codedError('summary_refused');
  const summary = summaryFrom(JSON.parse(await reply.text()));
  if (summary === null) throw codedError('summary_invalid');
  return summary;
}
