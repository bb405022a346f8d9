// Diagrams are drawn beside the page: the engine is large, and what it is given comes from others. It is there once the first is wanted.
import { createSerialQueue } from '../../../lib/serial-queue';
import { clock } from '../clock';

interface DrawnDiagram {
  /** An image as data: it neither runs nor loads anything. */
  readonly address: string;
  readonly width: number;
  readonly height: number;
}

interface Answer {
  readonly id: number;
  /** Absent when the source says nothing that can be drawn. */
  readonly svg?: string;
  readonly width: number;
  readonly height: number;
}

const MOST_KEPT = 60;
/** The last ones: a message that comes back into sight has its diagram at once. Null for what cannot be drawn. */
const drawn = new Map<string, DrawnDiagram | null>();

export const drawnDiagram = (source: string) => drawn.get(source);

/** Some sources would keep it busy for minutes. */
const LONGEST_MS = 10_000;

const inTurn = createSerialQueue();
let engine: Worker | undefined;
let lastId = 0;

/** Without a network it may not come; the next one asks for it again. */
export const wakeEngine = (): Promise<void> =>
  inTurn.run(async () => {
    engine ??= await start();
  });

/** Nothing when there is nobody to draw it. */
export const drawDiagram = (source: string): Promise<DrawnDiagram | null | undefined> =>
  inTurn.run(async () => {
    const known = drawn.get(source);
    if (known !== undefined) return known;
    engine ??= await start();
    if (engine === undefined) return undefined;
    const diagram = await ask(engine, source);
    drawn.set(source, diagram);
    for (const oldest of drawn.keys()) if (drawn.size > MOST_KEPT) drawn.delete(oldest);
    return diagram;
  });

const start = () =>
  new Promise<Worker | undefined>((resolve) => {
    const worker = new Worker('/~drawing/diagrams.js');
    worker.addEventListener('message', () => {
      resolve(worker);
    });
    worker.addEventListener('error', () => {
      resolve(undefined);
    });
  });

const ask = (worker: Worker, source: string) =>
  new Promise<DrawnDiagram | null>((resolve) => {
    const id = ++lastId;
    const hands = new AbortController();
    const end = (diagram: DrawnDiagram | null) => {
      hands.abort();
      stopWaiting();
      resolve(diagram);
    };
    const stopWaiting = clock.schedule(() => {
      worker.terminate();
      engine = undefined;
      end(null);
    }, LONGEST_MS);
    const hear = ({ data: { id: answered, svg, width, height } }: MessageEvent<Answer>) => {
      if (answered === id) end(svg === undefined ? null : { address: `data:image/svg+xml,${encodeURIComponent(svg)}`, width, height });
    };
    worker.addEventListener('message', hear, { signal: hands.signal });
    worker.postMessage({ id, source });
  });
