import { expect, it } from 'vitest';
import type { JsonRecord } from '../../lib/json';
import { createSeededRandom } from '../../lib/random';
import { textToBase64 } from '../../src/features/control-plane/peers/model/channel-frame';
import { openScriptedLine } from '../scripted-computer';

/** No call waits longer than that. */
const LIMIT_MS = 900;
const FAILURES = ['rtc_request_timeout', 'rtc_closed', 'request_aborted', 'engine_failed'];

/** A computer that answers twice, late, for somebody else, in pieces, in half or never, and callers who leave. */
async function play(seed: number): Promise<void> {
  const random = createSeededRandom(seed);
  const chance = (rate: number) => random() < rate;
  const some = (most: number) => Math.floor(random() * most);
  const line = await openScriptedLine({ seed });
  const { clock, transport, computer } = line;
  const faults = { twice: 0, late: 0, foreign: 0, pieces: 0, cut: 0, never: 0, failed: 0, hangsUp: 0 };
  const setFaults = (rate: () => number) => {
    for (const name of Object.keys(faults) as (keyof typeof faults)[]) faults[name] = rate();
  };
  setFaults(() => (chance(0.5) ? 0 : random() * 0.5));

  const say = (frame: JsonRecord) => {
    const text = JSON.stringify(frame);
    if (chance(faults.cut)) line.say(text.slice(0, some(text.length)));
    if (!chance(faults.pieces)) {
      line.say(text);
      return;
    }
    const size = 1 + some(text.length);
    const total = Math.ceil(text.length / size);
    const group = { type: 'frame_chunk', chunk_id: `group ${some(1e9)}`, request_id: frame['request_id'], total };
    const pieces = Array.from({ length: total }, (_, seq) => ({
      ...group,
      seq,
      data_base64: textToBase64(text.slice(seq * size, (seq + 1) * size)),
    }));
    for (const piece of chance(0.5) ? pieces : pieces.reverse()) line.say(piece);
  };
  const asked: unknown[] = [];
  computer.take = ({ type, request_id, seq, total }) => {
    if (type === 'cancel' || (type === 'request_chunk' && Number(seq) + 1 < Number(total))) return;
    asked.push(request_id);
    if (chance(faults.never)) return;
    const answer = () => {
      const id = chance(faults.foreign) ? (asked[some(asked.length)] ?? 'rtc_999') : request_id;
      const truth = { type: 'response', request_id: id, status: 200, headers: {}, body_base64: textToBase64(`你好 ${String(id)}`) };
      const frame = chance(faults.failed) ? { type: 'error', request_id: id, error: 'engine_failed' } : truth;
      say(frame);
      if (chance(faults.twice)) say(frame);
      if (chance(faults.hangsUp * 0.1)) line.hangUp();
    };
    clock.schedule(answer, chance(faults.late) ? some(2 * LIMIT_MS) : some(20));
  };

  let calls = 0;
  const call = (bodyBytes: number, signal?: AbortSignal): Promise<string> => {
    const own = `rtc_${++calls}`;
    const request = { method: 'POST', path: '/agent/timers', bodyText: 'x'.repeat(bodyBytes), timeoutMs: 1 + some(LIMIT_MS) };
    return transport.request(signal === undefined ? request : { ...request, signal }).then(
      ({ bodyText }) => (bodyText === `你好 ${own}` ? 'answered' : `${own} has the answer "${bodyText}"`),
      (error: unknown) => (error as Error).message,
    );
  };
  const ends: Promise<string>[] = [];
  for (let left = 1 + some(8); left > 0; left--) {
    const caller = new AbortController();
    ends.push(call(chance(0.02) ? 49_153 : some(50), caller.signal));
    if (chance(0.2)) {
      clock.schedule(() => {
        caller.abort();
      }, some(LIMIT_MS));
    }
    await clock.advance(some(60));
  }
  await clock.advance(3 * LIMIT_MS);
  const ended = await Promise.race([Promise.all(ends), clock.settle()]);
  if (ended === undefined) throw new Error('a call has not ended');
  for (const end of ended) if (end !== 'answered' && !FAILURES.includes(end)) throw new Error(end);

  // When the trouble is over the channel is as good as new, and has room for as many large bodies as ever.
  if (transport.isOpen) {
    setFaults(() => 0);
    const again = Array.from({ length: 8 }, () => call(chance(0.01) ? 49_153 : 1));
    await clock.advance(LIMIT_MS);
    const results = new Set(await Promise.all(again));
    results.delete('answered');
    results.delete('rtc_request_timeout');
    if (results.size > 0) throw new Error(`afterwards: ${[...results].join(', ')}`);
  }
  transport.close();
  await clock.advance(0);
  if (clock.pending() > 0) throw new Error(`${clock.pending()} timers are left`);
}

const seeds = Array.from({ length: Number(process.env['SEEDS'] ?? 1000) }, (_, index) => index + 1);

it(`settles each call over a data channel once and with its own answer, whatever the computer sends (${seeds.length} runs)`, async () => {
  for (const seed of seeds) {
    const broken = await play(seed).then(
      () => 'nothing',
      (error: unknown) => `seed ${seed}: ${String(error)}`,
    );
    expect(broken).toBe('nothing');
  }
}, 300_000);
