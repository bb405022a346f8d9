/*
 * Runs each promise of `httpContract` against one local server through two clients. One uses
 * Node's fetch as it is, and the other wraps it to fail the way the phone's does, so `createHttp`
 * has to make up the difference.
 */
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { createHttp, type Fetch } from '../../src/platform/http/create-http';
import { httpContract } from './platform-http';
import { serveHttp } from './serve-http';

const nodeFetch = fetch as unknown as Fetch;

/** The phone's own: a body that was cut off ends as if it were whole, failures are no `TypeError`, and aborts are not heard. */
const phoneFetch: Fetch = async (url, request) => {
  // The caller's signal is replaced by one that nobody aborts.
  const reply = await nodeFetch(url, { ...request, signal: new AbortController().signal }).catch((error: unknown) => {
    throw new Error('FetchError', { cause: error });
  });
  const reader = reply.body?.getReader();
  if (reader === undefined) return reply;
  const { status, statusText, headers } = reply;
  // A read error becomes a normal end, so a cut body can be noticed only by other means, such as
  // its length.
  const read = () => reader.read().catch(() => ({ done: true }));
  return { status, statusText, headers, body: { getReader: () => ({ read, cancel: () => reader.cancel() }) } };
};

let server: Awaited<ReturnType<typeof serveHttp>>;
beforeAll(async () => {
  server = await serveHttp();
});
afterAll(() => {
  server.stop();
});

describe.each([
  ['browser', createHttp({ fetch: nodeFetch })],
  ['phone', createHttp({ fetch: phoneFetch, headers: { 'cache-control': 'no-store' }, checkLength: true })],
])('HTTP: %s', (_name, http) => {
  it.each(Object.entries(httpContract))('%s', async (_promise, keep) => {
    await expect(keep({ http, server: server.url })).resolves.toBeUndefined();
  });
});
