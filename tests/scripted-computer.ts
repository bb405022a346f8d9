// A data channel whose other end does what a test says: it sees every frame of the phone and answers whatever it likes.
import type { JsonRecord } from '../lib/json';
import { createManualClock } from '../lib/manual-clock';
import { createSeededRandom } from '../lib/random';
import { createMemoryPeers } from '../sandbox/channel/memory-peers';
import { DC_CHUNK_V1 } from '../shared/mobile-net-core/dc-chunk-format';
import type { TrafficSample } from '../src/features/control-plane/clients/request-metering';
import { createWebRtcTransport, type ChannelFacts } from '../src/features/control-plane/peers/web-rtc-transport';
import { memoryDigest } from '../src/platform/digest/memory';
import type { DataChannel } from '../src/platform/peer-connection/port';

export async function openScriptedLine({ seed = 1, ...facts }: Partial<ChannelFacts> & { readonly seed?: number } = {}) {
  const clock = createManualClock();
  const random = createSeededRandom(seed);
  const peers = createMemoryPeers({ clock, random });
  const connection = await peers.connections.create([]);
  const channel = connection.createChannel('orvo');
  await connection.offer();

  const heard: JsonRecord[] = [];
  const ends = new Map<string, DataChannel>();
  /** Hears of each frame of the phone. */
  const computer = { take: (_frame: JsonRecord): void => undefined };
  const { sdp } = await peers.answeringIn({ route: 'direct', delayMs: [0, 0] }).answer(connection.localSdp, (end, label) => {
    ends.set(label, end);
    end.listen({
      message(text) {
        const frame = JSON.parse(text) as JsonRecord;
        heard.push({ ...frame, ...(label === 'orvo' ? {} : { on: label }) });
        computer.take(frame);
      },
    });
  });
  await connection.acceptAnswer(sdp);
  await clock.advance(1);

  const traffic: TrafficSample[] = [];
  const warnings: string[] = [];
  const transport = createWebRtcTransport(
    {
      clock,
      random,
      digest: memoryDigest,
      warn: (text) => warnings.push(text),
      metering: { recordTraffic: (sample) => traffic.push(sample), reportGiantPayload: () => undefined },
    },
    { connection, channel, requestChunkCaps: DC_CHUNK_V1, supportsParallelRecovery: true, ...facts },
  );
  return {
    clock,
    transport,
    /** The frames of the phone; those beside the main channel say on which. */
    heard,
    computer,
    traffic,
    warnings,
    /** Sends a frame, or any text, to the phone. */
    say(frame: JsonRecord | string): void {
      const end = ends.get('orvo');
      if (end?.readyState === 'open') end.send(typeof frame === 'string' ? frame : JSON.stringify(frame));
    },
    hangUp(label = 'orvo'): void {
      ends.get(label)?.close();
    },
    openBulk(): void {
      transport.attachBulkChannel(connection.createChannel('orvo-bulk-v1'));
    },
  };
}
