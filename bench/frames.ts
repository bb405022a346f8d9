// The largest body that the data channel takes, cut into frames and put together again: how long, and how long without a pause.
import { Buffer } from 'node:buffer';
import { sha256HexOfText } from '../lib/sha256';
import { DcRequestChunkAssembler } from '../shared/mobile-net-core/dc-request-chunk-assembler';
import { splitRequestChunks } from '../shared/mobile-net-core/split-request-chunks';
import { race, type Benchmark } from './benchmark';

export const benchmark: Benchmark = {
  about: 'Cutting a 2 MiB body into data-channel frames and putting it together again',
  async run({ size, report }) {
    const bodyText = '会话 const a = 1; '.repeat(100_000).slice(0, size(1_700_000, 80_000));
    const body = Buffer.from(bodyText);
    const request = {
      requestId: 'r1',
      chunkId: 'c1',
      method: 'POST',
      path: '/agent/asset/upload/chunk',
      sha256: sha256HexOfText(bodyText),
      bodyText,
      bodyBytes: body.length,
    };
    const frames = [...splitRequestChunks(request)];
    report({ figure: 'frames', ours: frames.length });

    const times = size(60, 1);
    /** The best time of each frame. */
    const blocks = frames.map(() => Infinity);
    const cut = () => {
      let last = performance.now();
      for (const frame of splitRequestChunks(request)) {
        JSON.stringify(frame);
        const now = performance.now();
        blocks[frame.seq] = Math.min(blocks[frame.seq] ?? 0, now - last);
        last = now;
      }
    };
    const cutting = race(times, cut, () => {
      for (let from = 0; from < body.length; from += 49_152)
        JSON.stringify({ from, data: Buffer.from(body.subarray(from, from + 49_152)).toString('base64') });
    });
    report({ figure: 'cutting, beside the system’s own Base64', ...cutting, goal: 8 });
    report({ figure: 'longest block, beside cutting in one go', ours: Math.max(...blocks), peer: cutting.ours, goal: 0.08 });

    const joining = () => {
      const assembler = new DcRequestChunkAssembler(() => 0);
      for (const frame of frames) assembler.accept(frame);
    };
    report({ figure: 'putting together, beside cutting', ...race(times, joining, cut), goal: 0.7 });
  },
};
