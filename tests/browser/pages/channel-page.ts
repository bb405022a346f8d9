// Runs in a page: bodies of 1 MB and short messages over a data channel, bare and as the app sends them.
import { createSeededRandom } from '../../../lib/random';
import { DC_CHUNK_V1 } from '../../../shared/mobile-net-core/dc-chunk-format';
import { createWebRtcTransport } from '../../../src/features/control-plane/peers/web-rtc-transport';
import { clock } from '../../../src/platform/clock';
import { digest } from '../../../src/platform/digest';
import { peerConnections } from '../../../src/platform/peer-connection';

/**
 * Up runs from the page to the machine and down the other way. Both are single averages over a
 * batch of bodies, while the round trip is a median.
 */
export interface ChannelFigures {
  /** Megabytes a second. */
  readonly up: number;
  readonly down: number;
  /** Milliseconds. */
  readonly roundTrip: number;
}

const BODY = 1_000_000;
const SHORT = 300;
/**
 * The pattern has 13 characters, all ASCII, so characters equal bytes. For 300 it is repeated 24
 * times to 312 and cut back to 300.
 */
const ofBytes = (length: number) => 'const a = 1; '.repeat(Math.ceil(length / 13)).slice(0, length);

async function connect(machine: string, label: string) {
  const connection = await peerConnections.create([]);
  const channel = connection.createChannel(label);
  // The channel has to exist before the offer, or the offer would not describe one.
  await connection.offer();
  await new Promise<void>((resolve) => {
    const look = () => {
      if (connection.gathering === 'complete') resolve();
    };
    connection.listen({ gathering: look });
    // Gathering may already be complete when the listener is added, and then no further change
    // would settle the promise.
    look();
  });
  // Listening starts before the answer is accepted, so that an early opening is not missed.
  const opened = new Promise<void>((resolve) => channel.listen({ open: resolve }));
  await connection.acceptAnswer(await (await fetch(machine, { method: 'POST', body: connection.localSdp })).text());
  await opened;
  return { connection, channel };
}

async function measure(
  bodies: number,
  up: (count: number) => Promise<unknown>,
  down: (count: number) => Promise<unknown>,
  echo: () => Promise<unknown>,
): Promise<ChannelFigures> {
  const times: number[] = [];
  for (let turn = 0; turn < 120; turn++) {
    const start = performance.now();
    await echo();
    // The first 20 echoes only warm up the channel, which leaves 100 times.
    if (turn >= 20) times.push(performance.now() - start);
  }
  const rate = async (run: (count: number) => Promise<unknown>) => {
    // One body goes ahead untimed, so that the timed run does not start cold.
    await run(1);
    const start = performance.now();
    await run(bodies);
    // Bytes per millisecond divided by 1000 are megabytes a second: 8 bodies in 400 ms give
    // 8,000,000 / 1000 / 400 = 20.
    return (bodies * BODY) / 1000 / (performance.now() - start);
  };
  return { up: await rate(up), down: await rate(down), roundTrip: times.sort((a, b) => a - b)[50] ?? 0 };
}

/** Frames of 16 KB, as plain as the channel takes them; the machine answers "." to each whole body. */
async function measureBare(machine: string, bodies: number): Promise<ChannelFigures> {
  const { connection, channel } = await connect(machine, 'bare');
  // Resolves at the count-th matching message. Call it before sending, since answers that come
  // earlier are not counted.
  const next = (count: number, isLast: (text: string) => boolean) =>
    new Promise<void>((resolve) => {
      const forget = channel.listen({
        message(text) {
          // The count falls only for messages that match, because the first test short-circuits
          // the second.
          if (!isLast(text) || --count > 0) return;
          forget();
          resolve();
        },
      });
    });
  const text = ofBytes(BODY);
  // Holds back while more than 1 MB waits to be sent. The check comes before each frame, so the
  // queue can pass that mark by one frame.
  const room = async () => {
    while (channel.bufferedAmount > 1_000_000) await new Promise((resolve) => setTimeout(resolve, 1));
  };
  const figures = await measure(
    bodies,
    async (count) => {
      const done = next(count, (answer) => answer === '.');
      for (let body = 0; body < count; body++) {
        // A body makes 63 frames, 62 of 16,000 characters and a last one of 8,000, so none can be
        // mistaken for the closing ".".
        for (let at = 0; at < text.length; at += 16_000) {
          await room();
          channel.send(text.slice(at, at + 16_000));
        }
        channel.send('.');
      }
      await done;
    },
    async (count) => {
      const done = next(count, (frame) => frame === '.');
      channel.send(`!${count}`);
      await done;
    },
    async () => {
      const done = next(1, () => true);
      channel.send(`?${ofBytes(SHORT)}`);
      await done;
    },
  );
  connection.close();
  return figures;
}

/** The same as calls of the app. */
async function measureOurs(machine: string, bodies: number): Promise<ChannelFigures> {
  const { connection, channel } = await connect(machine, 'orvo');
  const metering = { recordTraffic: () => undefined, reportGiantPayload: () => undefined };
  const transport = createWebRtcTransport(
    { clock, random: createSeededRandom(1), digest, metering, warn: console.warn },
    { connection, channel, requestChunkCaps: DC_CHUNK_V1, supportsParallelRecovery: true },
  );
  // All requests start at once and share the channel; a single failure rejects the whole
  // measurement.
  const many = (count: number, path: string, bodyText?: string) =>
    Promise.all(
      Array.from({ length: count }, () =>
        transport.request({ method: 'POST', path, timeoutMs: 60_000, ...(bodyText === undefined ? {} : { bodyText }) }),
      ),
    );
  const figures = await measure(
    bodies,
    (count) => many(count, '/agent/take', ofBytes(BODY)),
    (count) => many(count, '/agent/give'),
    () => many(1, '/agent/echo', ofBytes(SHORT)),
  );
  transport.close();
  return figures;
}

Object.assign(globalThis, { measureBare, measureOurs });
