// Reads a few figures back out of the report of the link, by the places of its lines.
import { isWhole } from '../../../../../lib/json';

export interface TransportDiagnosticNumbers {
  readonly capturedAt: string | null;
  /** Of the recovery under way. */
  readonly recovery: { readonly attempts: number; readonly exhausted: boolean } | null;
  /** How far the computer's events are confirmed. */
  readonly events: {
    readonly cursor: number;
    readonly head: number;
    readonly pending: number;
    readonly degraded: boolean;
    readonly unknownSinkCount: number;
  } | null;
}

const SNAPSHOT = /^—— 状态快照（(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z)）——$/;
const RECOVERY = /^恢复周期: attempts=(\d+) exhausted=(true|false)$/;
const SINK = '[A-Za-z0-9_][A-Za-z0-9_.:-]*';
const EVENTS = new RegExp(`^事件确认: cursor=(\\d+) head=(\\d+) pending=(\\d+) degraded=(true|false) unknown=(-|${SINK}(?:,${SINK})*)$`);

const nothing: TransportDiagnosticNumbers = { capturedAt: null, recovery: null, events: null };

/** Whether a day and an hour exist. */
function isRealTime(text: string): boolean {
  const time = Date.parse(text);
  return !Number.isNaN(time) && new Date(time).toISOString() === text;
}

function recoveryIn(line = ''): TransportDiagnosticNumbers['recovery'] {
  const [, digits, exhausted] = RECOVERY.exec(line) ?? [];
  const attempts = Number(digits);
  return isWhole(attempts) ? { attempts, exhausted: exhausted === 'true' } : null;
}

function eventsIn(line = ''): TransportDiagnosticNumbers['events'] {
  const [, ...parts] = EVENTS.exec(line) ?? [];
  const [cursor, head, pending] = parts.map(Number);
  const [degraded, sinks = '-'] = parts.slice(3);
  if (!isWhole(cursor) || !isWhole(head) || !isWhole(pending)) return null;
  const unknownSinkCount = sinks === '-' ? 0 : new Set(sinks.split(',')).size;
  return { cursor, head, pending, degraded: degraded === 'true', unknownSinkCount };
}

/** What it does not find is null. */
export function projectTransportDiagnosticNumbers(report: string): TransportDiagnosticNumbers {
  const [build = '', snapshot = '', , , recovery, events] = report.split(/\r?\n/, 6);
  const [, capturedAt] = SNAPSHOT.exec(snapshot) ?? [];
  if (!/^构建: ./.test(build) || capturedAt === undefined || !isRealTime(capturedAt)) return nothing;
  return { capturedAt, recovery: recoveryIn(recovery), events: eventsIn(events) };
}
