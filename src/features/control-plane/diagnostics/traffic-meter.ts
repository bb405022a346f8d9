// Counts every byte between the phone and its services, for the screen that the user is on. It always runs, and on demand it
// also records from one moment to another.
import type { Clock } from '../../../../lib/clock';
import { createListeners } from '../../../../lib/listeners';
import type { AppState } from '../../../platform/app-state/port';
import type { Files } from '../../../platform/files/port';
import type { TrafficRequest, TrafficSample } from '../clients/request-metering';
import { TrafficAccumulator, type TrafficRate } from './model/traffic-accumulator';
import { buildRecording, type RecordingPause, type TrafficRecording } from './model/traffic-recording';
import { createTrafficRecordings } from './traffic-recordings';

interface TrafficMeterDeps {
  readonly clock: Pick<Clock, 'wall'>;
  readonly appState: AppState;
  readonly files: Files;
  /** Hears of everything that is counted. */
  readonly noteLinkTraffic: (transport: TrafficSample['transport'], dir: TrafficSample['dir'], category: string, bytes: number) => void;
}

interface Running {
  readonly id: string;
  readonly startedAt: number;
  readonly traffic: TrafficAccumulator;
  readonly pauses: RecordingPause[];
}

const NO_SURFACE = 'other';
const BACKGROUND = 'background';

export function createTrafficMeter({ clock, appState, files, noteLinkTraffic }: TrafficMeterDeps) {
  /** Sums alone: whoever wants to know more makes a recording. */
  const totals = { bytesUp: 0, bytesDown: 0, countUp: 0, countDown: 0 };
  const { save, ...recordings } = createTrafficRecordings(files);
  const changed = createListeners<void>();
  let surface = NO_SURFACE;
  let requestOwner: string | undefined;
  let running: Running | undefined;

  // For as long as the process lives.
  appState.subscribe((state) => {
    const pause = running?.pauses.at(-1);
    const isPaused = pause !== undefined && pause.to === undefined;
    if (state !== 'active') {
      surface = BACKGROUND;
      if (!isPaused) running?.pauses.push({ from: clock.wall() });
      return;
    }
    if (isPaused) pause.to = clock.wall();
    if (surface === BACKGROUND) surface = NO_SURFACE;
  });

  return {
    ...recordings,

    /** Names what the user looks at, until another name is set. */
    setSurface(tag: string): void {
      surface = tag;
    },
    /** Tags the requests from now on. Undefined: they are nobody's. */
    setTrafficRequestOwner(hash: string | undefined): void {
      requestOwner = hash;
    },
    trafficRequestOwner: () => requestOwner,

    recordTraffic(sample: TrafficSample): void {
      const now = clock.wall();
      if (Number.isFinite(sample.bytes)) {
        totals[sample.dir === 'up' ? 'countUp' : 'countDown']++;
        totals[sample.dir === 'up' ? 'bytesUp' : 'bytesDown'] += Math.max(0, Math.floor(sample.bytes));
      }
      running?.traffic.record(sample, surface, now);
      noteLinkTraffic(sample.transport, sample.dir, sample.category, sample.bytes);
    },
    recordTrafficRequest(request: TrafficRequest): void {
      running?.traffic.recordRequest({ ...request, surface });
    },

    /** Since the app was started. */
    getGlobalTotals: () => ({ ...totals }),
    /** Answers the recording's id. One that runs already goes on. */
    startTrafficRecording(): string {
      if (running !== undefined) return running.id;
      const startedAt = clock.wall();
      const id = new Date(startedAt).toISOString().replace(/[:.]/g, '-').slice(0, 19);
      running = { id, startedAt, traffic: new TrafficAccumulator(), pauses: [] };
      changed.tell();
      return id;
    },
    /** Null when none runs. What cannot be saved is still answered. */
    async stopTrafficRecording(): Promise<TrafficRecording | null> {
      if (running === undefined) return null;
      const { id, startedAt, traffic, pauses } = running;
      running = undefined;
      const recording = buildRecording(id, startedAt, clock.wall(), pauses, traffic);
      await save(recording).catch(() => undefined);
      changed.tell();
      return recording;
    },
    isTrafficRecording: () => running !== undefined,
    getRecordingStartedAt: () => running?.startedAt ?? null,
    /** Of the running recording. */
    getLiveRate: (): TrafficRate | null => running?.traffic.lastSecondRate(clock.wall()) ?? null,
    /** Hears of each start and stop. */
    subscribeTraffic: changed.add,
  };
}
