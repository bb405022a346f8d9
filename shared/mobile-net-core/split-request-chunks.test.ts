import { expect, it } from 'vitest';
import { createSeededRandom } from '../../lib/random';
import { sha256HexOfText } from '../../lib/sha256';
import { utf8ByteLength } from '../../lib/utf8';
import { DcChunkAccountBudget } from './dc-chunk-account-budget';
import { DC_CHUNK_V1, dcChunkCapability, parseDcChunkCapability, type RequestChunkFrame } from './dc-chunk-format';
import { DcRequestChunkAssembler } from './dc-request-chunk-assembler';
import { createChunkId, splitRequestChunks } from './split-request-chunks';

const random = createSeededRandom(3);
/** So many bytes, most of them in characters of three and four. */
const text = (length: number) => '你好😀'.repeat(length / 10) + 'a'.repeat(length % 10);
const caps = { ...DC_CHUNK_V1, maxRequestBytes: 40, chunkBytes: 10, maxChunks: 4, maxGroups: 2, maxInflightBytes: 45, ttlMs: 100 };

const request = (requestId: string, bodyText: string) => ({
  requestId,
  chunkId: createChunkId(Number.parseInt(requestId, 36), random),
  method: 'post',
  path: '/agent/asset/upload/chunk',
  query: 'offset=0',
  headers: { 'content-type': 'text/plain' },
  sha256: sha256HexOfText(bodyText),
  bodyText,
  bodyBytes: utf8ByteLength(bodyText),
});
const split = (requestId: string, length: number) => [...splitRequestChunks(request(requestId, text(length)), caps)] as [RequestChunkFrame];

it('takes a computer’s word for smaller chunks, never for larger ones', () => {
  expect(parseDcChunkCapability(dcChunkCapability())).toEqual(DC_CHUNK_V1);
  expect(parseDcChunkCapability({ version: 1, max_bytes: 32 * 2048, chunk_bytes: 2048 })).toMatchObject({ maxChunks: 32, maxGroups: 8 });
  const wrong = [
    [1, 2048, 1023],
    [1, 2_097_152, 49_153],
    [1, 2_097_153, 49_152],
    [1, 2048, 4096],
    ['1', 2048, 2048],
  ];
  for (const [version, max_bytes, chunk_bytes] of wrong) expect(parseDcChunkCapability({ version, max_bytes, chunk_bytes })).toBeNull();
});

it('cuts a body into chunks that the other side puts together in any order', () => {
  const body = text(35);
  const sent = request('r1', body);
  const frames = [...splitRequestChunks(sent, caps)];
  const assembler = new DcRequestChunkAssembler(() => 0, caps);
  const outcomes = [2, 0, 2, 3, 1].map((seq) => assembler.accept(frames[seq]));
  expect(outcomes.map(({ status }) => status)).toEqual(['buffered', 'buffered', 'buffered', 'buffered', 'complete']);
  expect(outcomes[2]).toMatchObject({ duplicates: 1, addedBytes: 0 });
  const { chunkId: _, bodyText, ...whole } = sent;
  expect(outcomes[4]).toEqual({
    status: 'complete',
    requestId: 'r1',
    addedBytes: 10,
    request: { ...whole, method: 'POST', bodyBytes: 35, body: new TextEncoder().encode(bodyText) },
  });
  expect([assembler.groupCount, assembler.bufferedBytes]).toEqual([0, 0]);

  const largest = splitRequestChunks(request('r2', text(2_097_152)));
  expect([[...largest].length, [...largest].length]).toEqual([43, 43]);
  expect(() => splitRequestChunks(request('r2', text(2_097_153)))).toThrow('dc_chunk_body_too_large');
  expect(() => splitRequestChunks({ ...request('r2', text(9)), query: 'q'.repeat(80_000) })).toThrow('dc_chunk_frame_too_large');
});

it('gives up a request whose chunks contradict each other, and leaves the others alone', () => {
  let now = 0;
  const assembler = new DcRequestChunkAssembler(() => now, caps);
  const [first, second] = [split('a', 20), split('b', 20)];
  assembler.accept(second[0]);
  const contradictions: readonly [object, string][] = [
    [{ total: 3 }, 'dc_chunk_identity_mismatch'],
    [{ query: 'offset=1' }, 'dc_chunk_duplicate_conflict'],
    [{ seq: 2 }, 'dc_chunk_bad_range'],
    [{ data_base64: 'QQ' }, 'dc_chunk_short_piece'],
  ];
  for (const [change, code] of contradictions) {
    assembler.accept(first[0]);
    expect(assembler.accept({ ...first[0], ...change })).toEqual({ status: 'rejected', code });
    expect(assembler.hasRequest('b')).toBe(true);
  }
  expect(assembler.accept({ ...split('c', 20)[0], body_bytes: 10 })).toMatchObject({ code: 'dc_chunk_group_limit' });
  assembler.cancel('a');
  expect(assembler.accept({ ...split('c', 20)[0], body_bytes: 10 })).toMatchObject({ code: 'dc_chunk_bad_body_bytes' });

  expect(assembler.nextDeadline()).toBe(100);
  now = 100;
  expect(assembler.sweep()).toEqual([]);
  now = 101;
  expect(assembler.sweep()).toEqual([{ requestId: 'b', bytes: 10 }]);
});

it('limits what one account has under way', () => {
  const budget = new DcChunkAccountBudget({ maxRequestsPerAccount: 2, maxBytesPerAccount: 10 });
  expect(['a', 'b', 'a', 'c'].map((id) => budget.begin('li', id))).toEqual(['ok', 'ok', 'ok', 'dc_chunk_account_request_limit']);
  expect([budget.reserve('li', 'a', 8), budget.reserve('li', 'b', 3), budget.reserve('li', 'never', 99)]).toEqual([
    'ok',
    'dc_chunk_account_buffer_limit',
    'ok',
  ]);
  budget.reassembled('li', 'a');
  expect(budget.stats('li')).toEqual({ requests: 2, bytes: 0 });
  budget.finish('li', 'a');
  budget.finish('li', 'b');
  expect(budget.accountIds()).toEqual([]);
});
