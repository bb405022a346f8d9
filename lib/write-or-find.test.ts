import { expect, it } from 'vitest';
import { abortError, codedError } from './coded-error';
import { isOutcomeUnknown, nothingDone, writeOrFind } from './write-or-find';

const answered = (status: number, body = '{"error":"no"}') => Object.assign(new Error(`${status}`), { status, body });
const late = codedError('request_timeout');
const offline = new TypeError('network');
const unread = () => Promise.reject(offline);

it.each<[what: string, failure: Error, find: (() => Promise<string | undefined>) | undefined, told: string]>([
  ['a refusal', answered(422), async () => 'found', '422'],
  ['a login that has run out', answered(401), async () => 'found', '401'],
  ['what never left the phone', nothingDone(codedError('offline')), async () => 'found', 'offline'],
  ['a cancellation', abortError('left'), async () => 'found', 'left'],
  ['a server that fails after the work', answered(502), async () => 'found', 'found'],
  ['a page of somebody on the way', answered(403, ' <html>'), async () => 'found', 'found'],
  ['a late answer', late, async () => 'found', 'found'],
  ['a broken connection, and it was not done', offline, async () => undefined, 'network'],
  ['a server that gave up, and nobody could look', answered(408), unread, 'unknown'],
  ['a broken connection, and nobody can look', offline, undefined, 'unknown'],
])('tells what is true after %s', async (_, failure, find, told) => {
  const said = writeOrFind({ write: () => Promise.reject(failure), find });
  expect(await said.catch((error: unknown) => (isOutcomeUnknown(error) ? 'unknown' : (error as Error).message))).toBe(told);
});
