// Diagrams are drawn beside the page: the engine is large, and what it is given comes from others. It is there once the first is wanted.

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

let engine: Worker | undefined;
let lastId = 0;

export function drawDiagram(source: string): Promise<DrawnDiagram | null> {
  const id = ++lastId;
  const worker = (engine ??= new Worker('/~drawing/diagrams.js'));
  return new Promise((resolve) => {
    const hands = new AbortController();
    const end = (diagram: DrawnDiagram | null) => {
      hands.abort();
      resolve(diagram);
    };
    const hear = ({ data: { id: answered, svg, width, height } }: MessageEvent<Answer>) => {
      if (answered !== id) return;
      const diagram = svg === undefined ? null : { address: `data:image/svg+xml,${encodeURIComponent(svg)}`, width, height };
      drawn.set(source, diagram);
      for (const oldest of drawn.keys()) if (drawn.size > MOST_KEPT) drawn.delete(oldest);
      end(diagram);
    };
    worker.addEventListener('message', hear, { signal: hands.signal });
    // Without a network its script may be missing: the next diagram asks for it again.
    const fail = () => {
      if (engine === worker) engine = undefined;
      end(null);
    };
    worker.addEventListener('error', fail, { signal: hands.signal });
    worker.postMessage({ id, source });
  });
}
