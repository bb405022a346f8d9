// Server-sent events as the data channel and the tunnel deliver them: bytes in, frames out, beside eventsource-parser.
import { createParser } from 'eventsource-parser';
import { createEventConsumer } from '../src/features/control-plane/realtime/event-consumer';
import { SseFramer } from '../src/features/control-plane/realtime/model/sse-framer';
import { middle } from '../tests/middle';
import type { Benchmark } from './benchmark';

type Feed = (chunk: Uint8Array) => void;
type See = (data: string) => void;

const ours = (see: See): Feed => {
  const framer = new SseFramer();
  return (chunk) => {
    for (const { data } of framer.feed(chunk)) see(data);
  };
};

const theirs = (see: See): Feed => {
  const decoder = new TextDecoder();
  const parser = createParser({
    onEvent({ data }) {
      see(data);
    },
  });
  return (chunk) => {
    parser.feed(decoder.decode(chunk, { stream: true }));
  };
};

function inChunks(text: string): Uint8Array[] {
  const bytes = new TextEncoder().encode(text);
  const chunks: Uint8Array[] = [];
  for (let from = 0; from < bytes.length; from += 16_384) chunks.push(bytes.slice(from, from + 16_384));
  return chunks;
}

/** Both in turn, so that whatever else the machine does hits them alike. */
function race(chunks: readonly Uint8Array[], frames: number, rounds: number) {
  const took = { ours: [] as number[], theirs: [] as number[] };
  const once = (make: typeof ours) => {
    let seen = 0;
    const feed = make((data) => {
      seen += data.length > 0 ? 1 : 0;
    });
    const start = performance.now();
    for (const chunk of chunks) feed(chunk);
    if (seen !== frames) throw new Error(`${seen} frames instead of ${frames}`);
    return performance.now() - start;
  };
  for (let round = 0; round < rounds; round++) {
    took.ours.push(once(ours));
    took.theirs.push(once(theirs));
  }
  return { ours: middle(took.ours), theirs: middle(took.theirs) };
}

/** Frames through the ledger while as many wait for their effects; in milliseconds. */
async function admit(frames: readonly string[], waiting: number): Promise<number> {
  const effects: (() => void)[] = [];
  const effect = { id: 'state', idempotent: false, apply: () => new Promise<void>((resolve) => effects.push(resolve)) };
  const ledger = createEventConsumer({ scope: 's', clock: { wall: () => 0 }, onResync: () => undefined, sinks: [effect] });
  const start = performance.now();
  for (const [index, data] of frames.entries()) {
    void ledger.acceptFrame({ event: 'message', data });
    if (index < waiting) continue;
    effects[index - waiting]?.();
    await Promise.resolve();
  }
  const took = performance.now() - start;
  if (ledger.status().degraded) throw new Error('frames were refused');
  return took;
}

const words = (length: number) => '会话已同步 const a = 1; "x": {"y": 2} '.repeat(Math.ceil(length / 38)).slice(0, length);

export const benchmark: Benchmark = {
  about: 'Framing 10,000 small events and one of 16 MB, beside eventsource-parser',
  async run({ size, report }) {
    const count = size(10_000, 100);
    const small = Array.from({ length: count }, (_, index) => `id: ${index}\nevent: message.delta\ndata: ${words(230)}\n\n`).join('');
    const many = race(inChunks(small), count, size(101, 1));
    report({ figure: `${count} frames of 300 bytes`, ours: many.ours, peer: many.theirs, goal: 1.2 });

    const one = (length: number) => race(inChunks(`id: 1\ndata: ${words(length)}\n\n`), 1, size(31, 1));
    const large = size(16_777_216, 65_536);
    const quarter = one(large / 4);
    const whole = one(large);
    report({ figure: 'one frame of 16 MB', ours: whole.ours, peer: whole.theirs, goal: 1.1 });
    report({ figure: 'growth from 4 to 16 MB', ours: whole.ours / quarter.ours, peer: whole.theirs / quarter.theirs, goal: 1.1 });

    const events = Array.from({ length: count }, (_, seq) => JSON.stringify({ type: 'message.delta', seq: seq + 1, data: words(230) }));
    const took = { few: [] as number[], many: [] as number[] };
    for (let round = 0; round < size(21, 1); round++) {
      took.few.push(await admit(events, 5));
      took.many.push(await admit(events, 500));
    }
    report({ figure: 'admitting them while 500 wait, beside 5', ours: middle(took.many), peer: middle(took.few), goal: 1.5 });
  },
};
