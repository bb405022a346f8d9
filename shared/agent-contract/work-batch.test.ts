/*
 * Builds replies by hand and checks what decodeWorkBatch keeps, leaves out or refuses. A page
 * builder takes the number of delivered and of unavailable sessions, so the accepted reply and the
 * faulty ones share one shape and differ only in the fault under test.
 */
import { expect, it } from 'vitest';
import { decodeWorkBatch } from './work-batch';

it('reads a page of the work history, and drops what it cannot use', () => {
  const hash = `sha256:${'a'.repeat(64)}`;
  const assetId = 'f'.repeat(64);
  const parts = [
    { kind: 'text', text: 'a' },
    { kind: 'image', mime: 'image/png', assetId, size: 0 },
    { kind: 'text', text: 'b' },
    { kind: 'attachment', mime: 'text/plain', assetId: 'short' },
  ];
  const messages = [{ id: 'm1', ordinal: 0, role: 'tool', parts }];
  const session = (sessionId: string) => ({
    sessionId,
    title: 7,
    reset: false,
    removed: [],
    cursor: { version: hash, head: null },
    messages,
  });
  const page = (count: number, missing: number) => ({
    profile: 'mobile-work-batch-v1',
    mode: 'work',
    more: false,
    sessions: Array.from({ length: count }, (_, index) => session(`s${index}`)),
    unavailable: Array.from({ length: missing }, (_, index) => ({ sessionId: `u${index}` })),
  });
  // 15 delivered and 5 unavailable sessions fill the shared limit of 20 exactly.
  const decoded = decodeWorkBatch(page(15, 5));
  expect(decoded.unavailable).toEqual(['u0', 'u1', 'u2', 'u3', 'u4']);
  // toStrictEqual also fails on keys that hold undefined, so the numeric title, the role "tool"
  // and the size 0 must be absent altogether.
  expect(decoded.sessions[0]).toStrictEqual({
    sessionId: 's0',
    reset: false,
    removed: [],
    cursor: { version: hash, head: null },
    messages: [{ id: 'm1', ordinal: 0, preview: '[图片] a b', attachments: [{ assetId, mime: 'image/png' }] }],
  });
  // In order: 21 sessions in all, "s0" both delivered and unavailable, and a version in upper
  // case.
  const wrong = [
    page(15, 6),
    { ...page(1, 0), unavailable: [{ sessionId: 's0' }] },
    { ...page(0, 0), sessions: [{ ...session('s'), cursor: { version: hash.toUpperCase(), head: null } }] },
  ];
  for (const reply of wrong) expect(() => decodeWorkBatch(reply)).toThrow('mobile_work_batch_shape');
});
