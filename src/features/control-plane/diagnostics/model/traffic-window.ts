// The bytes of up to an hour by the way that they took, added up for one report.
import { HOUR } from '../../../../../lib/clock';
import { present } from '../../../../../lib/json';
import type { TrafficDirection, TrafficRecord, TrafficRoute, TrafficRow } from '../../../../../shared/link-telemetry/link-record';

const SHORTEST_MS = 1000;
const LONGEST_MS = 86_400_000;
const MAX_ROWS = 128;
const LONGEST_CATEGORY = 40;

interface Row extends Omit<TrafficRow, 'peak_bps'> {
  bytes: number;
  count: number;
  /** The second that is being counted, with its bytes. */
  second: number;
  secondBytes: number;
  peakBytes: number;
}

export const startOfHour = (at: number) => Math.floor(at / HOUR) * HOUR;

/** A heading as reports may have it. */
function linkTrafficCategory(category: string): string {
  if (/^[a-z][a-z0-9_.-]{0,39}$/.test(category)) return category;
  return (
    category
      .toLowerCase()
      .replace(/[^a-z0-9_.-]/g, '_')
      .replace(/^[^a-z]+/, '')
      .slice(0, LONGEST_CATEGORY) || 'other'
  );
}

export function createTrafficWindow() {
  const rows = new Map<string, Row>();
  let startedAt: number | undefined;

  const clear = () => {
    rows.clear();
    startedAt = undefined;
  };

  return {
    clear,
    /** Undefined while nothing is counted. */
    get startedAt() {
      return startedAt;
    },
    add(route: TrafficRoute, dir: TrafficDirection, heading: string, size: number, at: number): void {
      startedAt ??= Math.floor(at);
      const category = linkTrafficCategory(heading);
      const key = `${route} ${dir} ${category}`;
      let row = rows.get(key);
      if (row === undefined) {
        row = { route, category, dir, bytes: 0, count: 0, second: 0, secondBytes: 0, peakBytes: 0 };
        rows.set(key, row);
      }
      const bytes = Math.floor(size);
      const second = Math.floor(at / 1000);
      row.secondBytes = bytes + (row.second === second ? row.secondBytes : 0);
      row.second = second;
      row.peakBytes = Math.max(row.peakBytes, row.secondBytes);
      row.bytes += bytes;
      row.count++;
    },
    /** What was counted, the largest first; nothing when that is nothing. A new window begins with the next bytes. */
    close(end: number): Pick<TrafficRecord, 'ts' | 'window_ms' | 'rows'> | undefined {
      const ts = startedAt;
      const counted = Array.from(rows.values()).sort((a, b) => b.bytes - a.bytes);
      clear();
      if (ts === undefined) return undefined;
      return { ts, window_ms: Math.max(SHORTEST_MS, Math.min(LONGEST_MS, end - ts)), rows: fold(counted.map(told)) };
    },
  };
}

const told = ({ route, category, dir, bytes, count, peakBytes }: Row): TrafficRow => ({
  route,
  category,
  dir,
  bytes,
  count,
  ...present({ peak_bps: peakBytes * 8 || undefined }),
});

/** A report has room for so many rows: the smallest become one for each direction. */
function fold(rows: readonly TrafficRow[]): readonly TrafficRow[] {
  if (rows.length <= MAX_ROWS) return rows;
  const kept = rows.slice(0, MAX_ROWS - 2);
  const rest = rows.slice(MAX_ROWS - 2);
  const folded = (['up', 'down'] as const).map((dir): TrafficRow => {
    const sum = { route: 'unknown', category: 'other', dir, bytes: 0, count: 0 } as const;
    return rest
      .filter((row) => row.dir === dir)
      .reduce((total, { bytes, count }) => ({ ...total, bytes: total.bytes + bytes, count: total.count + count }), sum as TrafficRow);
  });
  return [...kept, ...folded.filter(({ count }) => count > 0)];
}
