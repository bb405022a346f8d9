// What a recording of traffic shows: where most of it came from, when, and how much of what the computer has sent arrived.
import { fieldsOf, numberOr } from '../../../lib/json';
import { entryOf } from '../../../lib/records';
import type { TrafficMatrix } from '../../features/control-plane/diagnostics/model/traffic-accumulator';
import { formatBytes, type TrafficRecording } from '../../features/control-plane/diagnostics/model/traffic-recording';
import { trafficTexts as texts } from './page-texts';

export function surfaceLabel(surface: string): string {
  const [kind, app = '', page] = surface.split(':');
  if (kind === 'app' && surface.includes(':')) return texts.app(page === undefined ? app : `${app}/${page}`);
  return entryOf<string>(texts.surfaces, surface) ?? surface;
}

export const fmtRate = (bytes: number): string => `${(bytes / 1024).toFixed(1)}KB/s`;

type Cell = TrafficMatrix[string][string];
const sizeOf = ({ bytesUp, bytesDown }: Cell) => bytesUp + bytesDown;
const PALEST = 0.06;

interface HeatMapView {
  readonly categories: readonly string[];
  readonly rows: readonly {
    readonly surface: string;
    /** By category; `strength` from 0 to 1, 0 for nothing. */
    readonly cells: readonly { readonly strength: number; readonly cell: Cell | undefined }[];
  }[];
}

/** The largest first, in both directions. */
export function heatMapOf(matrix: TrafficMatrix): HeatMapView {
  const bySurface = new Map<string, number>();
  const byCategory = new Map<string, number>();
  let most = 1;
  for (const [surface, cells] of Object.entries(matrix))
    for (const [category, cell] of Object.entries(cells)) {
      const size = sizeOf(cell);
      bySurface.set(surface, (bySurface.get(surface) ?? 0) + size);
      byCategory.set(category, (byCategory.get(category) ?? 0) + size);
      most = Math.max(most, size);
    }
  const largestFirst = (sizes: ReadonlyMap<string, number>) =>
    Array.from(sizes)
      .sort(([, a], [, b]) => b - a)
      .map(([name]) => name);
  const categories = largestFirst(byCategory);
  const strengthOf = (size: number) => (size === 0 ? 0 : Math.max(PALEST, Math.log10(size + 1) / Math.log10(most + 1)));
  const rows = largestFirst(bySurface).map((surface) => ({
    surface,
    cells: categories.map((category) => {
      const cell = entryOf(entryOf(matrix, surface) ?? {}, category);
      return { cell, strength: cell === undefined ? 0 : strengthOf(sizeOf(cell)) };
    }),
  }));
  return { categories, rows };
}

export const categoryLabel = (category: string): string => category.replace(/^(sse|rest|dc|account)\./, '');

export function cellText({ bytesDown, countDown, bytesUp, countUp, byTransport }: Cell): string {
  const roads = Object.entries(byTransport).map(([transport, { bytes, count }]) => `${transport}: ${formatBytes(bytes)}×${count}`);
  return `↓${formatBytes(bytesDown)}×${countDown}  ↑${formatBytes(bytesUp)}×${countUp}\n${roads.join('  ')}`;
}

/** The bytes of each minute in which something travelled. */
export function minutesOf({ timeline, startedAt }: Pick<TrafficRecording, 'timeline' | 'startedAt'>): readonly number[] {
  const minutes = new Map<number, number>();
  for (const { t, bytesUp, bytesDown } of timeline) {
    // The first second may have begun before the recording.
    const minute = Math.max(0, Math.floor((t - startedAt) / 60_000));
    minutes.set(minute, (minutes.get(minute) ?? 0) + bytesUp + bytesDown);
  }
  return Array.from(minutes)
    .sort(([a], [b]) => a - b)
    .map(([, bytes]) => bytes);
}

const SHOWN_TYPES = 8;
/** What the computer says that it has sent, beside what the recording has of it. */
export function egressText(reply: unknown, matrix: TrafficMatrix, timeOfDay: (at: number) => string): string {
  const { totalBytes, totalFrames, since, byType } = fieldsOf(reply);
  const received = new Map<string, number>();
  for (const cells of Object.values(matrix))
    for (const [category, { bytesDown }] of Object.entries(cells)) received.set(category, (received.get(category) ?? 0) + bytesDown);
  const lines = Object.entries(fieldsOf(byType))
    .map(([type, sent]) => ({ type, bytes: numberOr(fieldsOf(sent)['bytes'], 0), frames: numberOr(fieldsOf(sent)['frames'], 0) }))
    .sort((a, b) => b.bytes - a.bytes)
    .slice(0, SHOWN_TYPES)
    .map(({ type, bytes, frames }) => {
      const arrived = type.startsWith('sse.') ? (received.get(type) ?? 0) : 0;
      return texts.type(type, formatBytes(bytes), frames, formatBytes(arrived), bytes === 0 ? 0 : Math.round((arrived / bytes) * 100));
    });
  const head = texts.compared(formatBytes(numberOr(totalBytes, 0)), numberOr(totalFrames, 0), timeOfDay(numberOr(since, 0)));
  return [head, ...(lines.length > 0 ? lines : [texts.noFrames]), texts.meaning].join('\n');
}
