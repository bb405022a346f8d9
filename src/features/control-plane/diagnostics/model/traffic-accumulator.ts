// Adds up what travels: by screen and category, second by second, with the largest payloads as samples. It stays as small
// after a day as after an hour.
import type { TrafficRequest, TrafficSample } from '../../clients/request-metering';
import { safeTrafficPath } from './traffic-categories';

const MAX_REQUESTS = 2048;
/** Two hours in which something travelled every second. */
const MAX_SECONDS = 7200;
const MAX_SAMPLES = 3;
const SMALLEST_SAMPLE_BYTES = 2048;
const SAMPLE_LENGTH = 120;
const LONGEST_TRIGGER = 64;

export interface SurfaceRequest extends TrafficRequest {
  readonly surface: string;
}

type ById<Value> = Readonly<Record<string, Value>>;

interface TrafficCell {
  readonly bytesUp: number;
  readonly bytesDown: number;
  readonly countUp: number;
  readonly countDown: number;
  readonly byTransport: ById<{ readonly bytes: number; readonly count: number }>;
}

/** By surface, then by category. */
export type TrafficMatrix = ById<ById<TrafficCell>>;

export interface TrafficRate {
  readonly bytesUp: number;
  readonly bytesDown: number;
  readonly bySurface: ById<number>;
}

export interface TrafficSecond extends TrafficRate {
  /** When the second began. */
  readonly t: number;
}

export interface PayloadSample {
  readonly at: number;
  readonly surface: string;
  readonly transport: string;
  readonly dir: string;
  readonly category: string;
  readonly bytes: number;
  /** How the payload begins. */
  readonly head: string;
}

interface Cell {
  bytesUp: number;
  bytesDown: number;
  countUp: number;
  countDown: number;
  readonly byTransport: Map<string, { bytes: number; count: number }>;
  samples: readonly PayloadSample[];
}

interface Second {
  readonly t: number;
  bytesUp: number;
  bytesDown: number;
  readonly bySurface: Map<string, number>;
}

const largestFirst = (a: PayloadSample, b: PayloadSample) => b.bytes - a.bytes;

const viewOfSecond = ({ t, bytesUp, bytesDown, bySurface }: Second): TrafficSecond => ({
  t,
  bytesUp,
  bytesDown,
  bySurface: Object.fromEntries(bySurface),
});

export class TrafficAccumulator {
  readonly #requests: SurfaceRequest[] = [];
  readonly #seconds: Second[] = [];
  /** Surfaces and categories come from mini apps too, so they are keys of maps. */
  readonly #cells = new Map<string, Map<string, Cell>>();
  totalUp = 0;
  totalDown = 0;
  countUp = 0;
  countDown = 0;

  recordRequest(request: SurfaceRequest): void {
    this.#requests.push({
      ...request,
      path: safeTrafficPath(request.path),
      trigger: request.trigger.slice(0, LONGEST_TRIGGER),
      payloadBytes: Math.max(0, request.payloadBytes),
      durationMs: Math.max(0, request.durationMs),
    });
    if (this.#requests.length > MAX_REQUESTS) this.#requests.shift();
  }

  /** `surface` is the screen, mini app or other part of the app that it is counted for; `at` is wall time. */
  record({ transport, dir, category, bytes: size, sampleHead }: TrafficSample, surface: string, at: number): void {
    if (!Number.isFinite(size)) return;
    const bytes = Math.max(0, Math.floor(size));
    const cell = this.#cellOf(surface, category);
    const second = this.#secondOf(at);
    if (dir === 'up') {
      this.totalUp += bytes;
      this.countUp++;
      cell.bytesUp += bytes;
      cell.countUp++;
      second.bytesUp += bytes;
    } else {
      this.totalDown += bytes;
      this.countDown++;
      cell.bytesDown += bytes;
      cell.countDown++;
      second.bytesDown += bytes;
    }
    second.bySurface.set(surface, (second.bySurface.get(surface) ?? 0) + bytes);
    const carried = cell.byTransport.get(transport);
    if (carried === undefined) cell.byTransport.set(transport, { bytes, count: 1 });
    else {
      carried.bytes += bytes;
      carried.count++;
    }
    if (sampleHead === undefined || bytes < SMALLEST_SAMPLE_BYTES) return;
    const sample = { at, surface, transport, dir, category, bytes, head: copyOf(sampleHead.slice(0, SAMPLE_LENGTH)) };
    cell.samples = [...cell.samples, sample].sort(largestFirst).slice(0, MAX_SAMPLES);
  }

  requestsView(): readonly SurfaceRequest[] {
    return this.#requests.map((request) => ({ ...request }));
  }

  matrixView(): TrafficMatrix {
    const viewOfCell = ({ samples: _samples, byTransport, ...sums }: Cell): TrafficCell => ({
      ...sums,
      byTransport: Object.fromEntries(Array.from(byTransport, ([transport, carried]) => [transport, { ...carried }])),
    });
    return Object.fromEntries(
      Array.from(this.#cells, ([surface, cells]) => [
        surface,
        Object.fromEntries(Array.from(cells, ([category, cell]) => [category, viewOfCell(cell)])),
      ]),
    );
  }

  timelineView(): readonly TrafficSecond[] {
    return this.#seconds.map(viewOfSecond);
  }

  /** The largest first. */
  samplesView(): readonly PayloadSample[] {
    return Array.from(this.#cells.values())
      .flatMap((cells) => Array.from(cells.values()).flatMap(({ samples }) => samples))
      .sort(largestFirst);
  }

  /** What has travelled since the current second began. */
  lastSecondRate(now: number): TrafficRate {
    const last = this.#seconds.at(-1);
    if (last?.t !== startOfSecond(now)) return { bytesUp: 0, bytesDown: 0, bySurface: {} };
    const { bytesUp, bytesDown, bySurface } = viewOfSecond(last);
    return { bytesUp, bytesDown, bySurface };
  }

  #cellOf(surface: string, category: string): Cell {
    let cells = this.#cells.get(surface);
    if (cells === undefined) this.#cells.set(surface, (cells = new Map()));
    let cell = cells.get(category);
    if (cell === undefined) {
      cell = { bytesUp: 0, bytesDown: 0, countUp: 0, countDown: 0, byTransport: new Map(), samples: [] };
      cells.set(category, cell);
    }
    return cell;
  }

  #secondOf(at: number): Second {
    const t = startOfSecond(at);
    const last = this.#seconds.at(-1);
    if (last?.t === t) return last;
    const second: Second = { t, bytesUp: 0, bytesDown: 0, bySurface: new Map() };
    if (this.#seconds.push(second) > MAX_SECONDS) this.#seconds.shift();
    return second;
  }
}

/** A piece of a text can hold all of it in memory; its copy does not. */
const copyOf = (piece: string) => JSON.parse(JSON.stringify(piece)) as string;

const startOfSecond = (at: number) => Math.floor(at / 1000) * 1000;
