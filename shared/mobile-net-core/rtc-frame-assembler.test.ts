import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { decodeBase64, encodeBase64 } from './base64';
import { RtcFrameAssembler } from './rtc-frame-assembler';

const text = '会话已同步';
const bytes = new TextEncoder().encode(text);

function start() {
  const clock = createManualClock();
  const whole: string[] = [];
  const assembler = new RtcFrameAssembler({
    complete: (frame) => whole.push(frame),
    accepts: (requestId) => requestId !== 'gone',
    decodeBase64,
    schedule: clock.schedule,
  });
  return { assembler, clock, whole };
}
const chunk = (seq: number, changes: object = {}) => ({
  chunk_id: 'c1',
  request_id: 'r1',
  seq,
  total: 2,
  data_base64: encodeBase64(bytes.subarray(seq * 7, (seq + 1) * 7 + seq)),
  ...changes,
});

it('joins the pieces of a frame before it reads the text', () => {
  const { assembler, clock, whole } = start();
  const ignored = [{ total: 257 }, { seq: 2 }, { data_base64: '' }, { chunk_id: 'c'.repeat(129) }, { request_id: 'gone' }];
  for (const change of ignored) assembler.accept(chunk(0, change));
  expect(assembler.groupCount).toBe(0);
  assembler.accept(chunk(1));
  assembler.accept(chunk(1, { data_base64: 'QUJD' }));
  assembler.accept(chunk(0));
  expect(whole).toEqual([text]);
  expect([assembler.groupCount, assembler.bufferedBytes, clock.pending()]).toEqual([0, 0, 0]);
});

it('forgets a frame that cannot become whole', async () => {
  const { assembler, clock, whole } = start();
  const large = encodeBase64(new Uint8Array(32_769));
  const ends: readonly (() => void | Promise<void>)[] = [
    () => assembler.accept(chunk(1, { total: 3 })),
    () => assembler.accept(chunk(1, { data_base64: large })),
    () => assembler.accept(chunk(1, { data_base64: '-' })),
    () => assembler.cancel('r1'),
    () => assembler.close(),
    () => clock.advance(15_000),
  ];
  for (const end of ends) {
    assembler.accept(chunk(0));
    expect(assembler.groupCount).toBe(1);
    await end();
    expect([assembler.groupCount, assembler.bufferedBytes, clock.pending()]).toEqual([0, 0, 0]);
  }
  for (let id = 0; id < 17; id++) assembler.accept(chunk(0, { chunk_id: `c${id}` }));
  expect([assembler.groupCount, whole]).toEqual([16, []]);
});
