import { expect, it } from 'vitest';
import type { LineHandlers } from './open-realtime-stream';
import { openStandbyLine } from './standby-line';

const frame = (envelope: object) => `data: ${JSON.stringify(envelope)}\n\n`;
const proof = `event: ping\n${frame({ type: 'server.heartbeat', baseline: true, boot: 'b1', seq: 40 })}`;
const event = (seq: number) => frame({ type: 'message.delta', seq });

function open() {
  const heard: string[] = [];
  const taker: LineHandlers = { piece: (piece) => heard.push(String(piece)), ended: ({ message }) => heard.push(message) };
  const leave = new AbortController();
  let line = taker;
  const standby = openStandbyLine(
    (handlers) => {
      line = handlers;
      return () => heard.push('closed');
    },
    'b1',
    leave.signal,
  );
  standby.catch(() => undefined);
  return { line, standby, heard, taker, leave };
}

it('keeps what it hears, in the pieces in which it came, until it is taken', async () => {
  const { line, standby, heard, taker, leave } = open();
  const pieces = [proof + event(41).slice(0, 9), event(41).slice(9), event(42), event(43)];
  for (const piece of pieces.slice(0, 3)) line.piece(piece);
  const { take } = await standby;
  expect(heard).toEqual([]);
  const close = take(taker);
  // The search for a road that it was opened for ends.
  leave.abort();
  line.piece(event(43));
  expect(heard).toEqual(pieces);
  close();
  line.piece(event(44));
  expect(heard.slice(4)).toEqual(['closed']);
});

it('is given up when the events cannot go on there, and tells whoever takes it too late', async () => {
  const { line, standby, heard } = open();
  line.piece(frame({ type: 'stream.reset' }) + proof);
  await expect(standby).rejects.toThrow('standby_stream_reset');
  expect(heard).toEqual(['closed']);

  const late = open();
  late.line.piece(proof);
  const { take } = await late.standby;
  late.line.ended({ message: 'rtc_closed' });
  take(late.taker);
  expect(late.heard).toEqual(['rtc_closed']);

  const left = open();
  left.leave.abort();
  await expect(left.standby).rejects.toThrow('standby_closed');
});
