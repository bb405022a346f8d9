import { expect, it } from 'vitest';
import { SseFramer } from './sse-framer';

const message = (data: string, more = {}) => ({ event: 'message', data, ...more });

it.each([
  ['a split line end is one', ['data: a\r', '\ndata: b\n\n'], [message('a\nb')]],
  ['a line end behind a whole one ends the frame', ['data: a\r\n', '\ndata: b\n\n'], [message('a'), message('b')]],
  ['returns alone end lines', ['data: a\r\rdata: b\r\r', 'data: c'], [message('a'), message('b')]],
  ['a ping without data says nothing', ['event: ping\n\nevent: ping\ndata: {}\n\n'], [{ event: 'ping', data: '{}' }]],
  ['the id stays', ['id: 7\ndata: a\n\nid: \0\ndata: b\n\n'], [message('a', { id: '7' }), message('b', { id: '7' })]],
  ['retry counts once', ['retry: 1x\nretry: 3000\ndata: a\n\ndata: b\n\n'], [message('a', { retryMs: 3000 }), message('b')]],
  ['one blank is no part of a value', ['data:x\n\ndata:  x\n\ndata\n\n'], [message('x'), message(' x'), message('')]],
  ['comments, other fields and a byte order mark', ['\uFEFF: hello\nother: 1\ndata: a\n\n'], [message('a')]],
])('%s', (_rule, chunks, frames) => {
  const framer = new SseFramer();
  expect(chunks.flatMap((chunk) => framer.feed(chunk))).toEqual(frames);
});

it('finds the same frames wherever the bytes are cut', () => {
  const text = 'id: 1\r\ndata: 会话 😀\rdata: b\n\n: note\r\n\r\nevent: ping\ndata: {}\r\n\r\ndata: end\n\n';
  const bytes = new TextEncoder().encode(text);
  const whole = new SseFramer().feed(text);
  expect(whole).toHaveLength(3);
  for (let first = 0; first <= bytes.length; first++) {
    for (let second = first; second <= bytes.length; second++) {
      const framer = new SseFramer();
      const pieces = [bytes.subarray(0, first), bytes.subarray(first, second), bytes.subarray(second)];
      expect(pieces.flatMap((piece) => framer.feed(piece))).toEqual(whole);
    }
  }
});

it('gives out what the end cuts off only when asked, and forgets it on reset', () => {
  const framer = new SseFramer();
  expect(framer.feed('id: 1\ndata: x\r')).toEqual([]);
  expect(framer.finish()).toEqual([]);
  expect(framer.finish({ dispatchPartial: true })).toEqual([message('x', { id: '1' })]);
  framer.feed('event: odd\ndata: y');
  framer.reset();
  expect(framer.feed('data: z\n\n')).toEqual([message('z')]);
  const ownIds = new SseFramer(undefined, { emitEmptyPing: true, persistId: false });
  expect(ownIds.feed('id: 1\nevent: ping\n\ndata: a\n\n')).toEqual([{ event: 'ping', data: '', id: '1' }, message('a')]);
});

it('refuses frames above its limit and broken characters', () => {
  const framer = () => new SseFramer(14);
  expect(framer().feed('data: a\n\ndata: b\n\ndata: 12345')).toHaveLength(2);
  expect(() => framer().feed('data: 1\ndata: 2\n')).toThrow('frame_too_large');
  expect(() => framer().feed(`data: ${'x'.repeat(20)}`)).toThrow('frame_too_large');
  const slow = framer();
  expect(() => Array.from('data: 会话会话', (letter) => slow.feed(new TextEncoder().encode(letter)))).toThrow('frame_too_large');
  const broken = Uint8Array.of(100, 97, 116, 97, 58, 255, 10, 10);
  expect(() => new SseFramer().feed(broken)).toThrow('invalid_utf8');
  expect(new SseFramer(undefined, { fatalUtf8: false }).feed(broken)).toEqual([message('\uFFFD')]);
  expect(() => new SseFramer(0)).toThrow(TypeError);
});
