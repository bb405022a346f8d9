import { describe, expect, it } from 'vitest';
import { encodeBase64 } from '../../../../shared/mobile-net-core/base64';
import { openScriptedLine } from '../../../../tests/scripted-computer';
import type { DcRequest } from '../clients/engine-transports';
import { textToBase64 } from './model/channel-frame';

const upload = (length: number, path = '/agent/asset/upload/chunk') => ({ method: 'POST', path, bodyText: 'x'.repeat(length) });
const health = { method: 'GET', path: '/agent/health' };
/** How a call ended: its status and text, or the failure's message. */
const outcome = (call: Promise<{ readonly status: number; readonly bodyText: string }>) =>
  call.then(
    ({ status, bodyText }) => `${status} ${bodyText}`,
    (error: unknown) => (error as Error).message,
  );

describe('a call over a data channel', () => {
  it('travels in one frame up to 48 KiB and in pieces above, and is refused when the computer takes none', async () => {
    const { clock, transport, heard } = await openScriptedLine();
    const headers = { 'X-Fenn-Workspace': '%2Fhome' };
    void outcome(transport.request({ method: 'POST', path: '/agent/timers', query: 'a=1', headers, bodyText: '语' }));
    void outcome(transport.request(upload(49_152)));
    void outcome(transport.request(upload(49_153)));
    await clock.advance(10);
    expect(heard[0]).toEqual({
      type: 'request',
      action: 'engine_json',
      request_id: 'rtc_1',
      method: 'POST',
      path: '/agent/timers',
      query: 'a=1',
      headers,
      body_base64: '6K+t',
    });
    expect(heard.slice(1).map(({ type, seq, body_bytes }) => [type, seq, body_bytes])).toEqual([
      ['request', undefined, undefined],
      ['request_chunk', 0, 49_153],
      ['request_chunk', 1, undefined],
    ]);
    const plain = await openScriptedLine({ requestChunkCaps: null });
    expect(await outcome(plain.transport.request(upload(49_153)))).toBe('rtc_frame_too_large');
    expect(await outcome(transport.request(upload(2_097_153)))).toBe('rtc_frame_too_large');
  });

  it.each<readonly [string, object | undefined, string]>([
    ['an answer', { type: 'response', status: 404, headers: {}, body_base64: textToBase64('没有') }, '404 没有'],
    ['an answer with a header of the same name', { type: 'response', headers: { body_base64: 'eA==' }, body_base64: 'Pz8/' }, '200 ???'],
    ['an answer that says little', { type: 'response' }, '200 '],
    ['an answer whose status is none', { type: 'response', status: 'ok' }, 'rtc_error'],
    ['a failure', { type: 'error', error: 'engine_unreachable' }, 'engine_unreachable'],
    ['a failure without a name', { type: 'error' }, 'rtc_error'],
    ['nothing in time', undefined, 'rtc_request_timeout'],
  ])('ends with %s', async (_what, frame, expected) => {
    const { clock, transport, computer, say, heard } = await openScriptedLine();
    computer.take = ({ type, request_id }) => {
      // Some writers of JSON escape every slash.
      if (type === 'request' && frame !== undefined) say(JSON.stringify({ request_id, ...frame }).replaceAll('/', '\\/'));
    };
    const ended = outcome(transport.request(health));
    await clock.advance(5000);
    expect(await ended).toBe(expected);
    expect(heard.some(({ type }) => type === 'cancel')).toBe(frame === undefined);
  });

  it('is told off when its caller leaves, when the channel closes, and when a newer one has taken over', async () => {
    const { clock, transport, heard, hangUp } = await openScriptedLine();
    const caller = new AbortController();
    const left = outcome(transport.request({ ...health, signal: caller.signal }));
    caller.abort();
    expect(await left).toBe('request_aborted');
    await clock.advance(1);
    const kept = outcome(transport.request(health));
    transport.retire();
    expect(await outcome(transport.request(health))).toBe('rtc_link_superseded');
    let losses = 0;
    transport.onLost = () => losses++;
    hangUp();
    expect([await kept, await outcome(transport.request(health)), losses]).toEqual(['rtc_closed', 'rtc_closed', 1]);
    expect(heard.filter(({ type }) => type === 'cancel')).toHaveLength(1);
    await clock.advance(0);
    expect(clock.pending()).toBe(0);
  });

  it('allows eight large bodies at once, and as many again afterwards', async () => {
    const { clock, transport, computer, say } = await openScriptedLine();
    computer.take = ({ request_id, seq }) => {
      if (seq === 1) say({ type: 'response', request_id });
    };
    for (const _round of [1, 2]) {
      const calls = Array.from({ length: 9 }, () => outcome(transport.request(upload(50_000, '/agent/file'))));
      expect(await calls[8]).toBe('rtc_chunk_busy');
      await clock.advance(1000);
      expect(new Set(await Promise.all(calls.slice(0, 8)))).toEqual(new Set(['200 ']));
    }
  });
});

it('sends an upload beside the main channel, and all of it again when that way is lost before the answer', async () => {
  const line = await openScriptedLine();
  const { clock, transport, heard, say, hangUp } = line;
  line.openBulk();
  await clock.advance(1);
  const sent = outcome(transport.request(upload(100_000)));
  const other = outcome(transport.request(upload(100_000, '/agent/file/x')));
  await clock.advance(100);
  const on = (id: string) =>
    heard.filter(({ request_id }) => request_id === id).map(({ on: where = 'orvo', seq }) => `${String(where)} ${String(seq)}`);
  const bulk = ['orvo-bulk-v1 0', 'orvo-bulk-v1 1', 'orvo-bulk-v1 2'];
  const main = ['orvo 0', 'orvo 1', 'orvo 2'];
  expect([on('rtc_1'), on('rtc_2')]).toEqual([bulk, main]);
  hangUp('orvo-bulk-v1');
  await clock.advance(100);
  expect(on('rtc_1')).toEqual([...bulk, ...main]);
  for (const request_id of ['rtc_1', 'rtc_2']) say({ type: 'response', request_id });
  await clock.advance(1);
  expect([await sent, await other]).toEqual(['200 ', '200 ']);
});

describe('a stream', () => {
  const events = { method: 'GET', path: '/agent/events' };
  const listen = (line: Awaited<ReturnType<typeof openScriptedLine>>, request: Omit<DcRequest, 'bodyText'> = events) => {
    const told: string[] = [];
    const stop = line.transport.openStream(request, {
      onChunk: (text) => told.push(text),
      onEnd: () => told.push('END'),
      onError: (code) => told.push(`ERROR ${code}`),
    });
    return { told, stop };
  };

  it('hands on whole characters wherever the computer cuts it', async () => {
    const line = await openScriptedLine();
    const { told } = listen(line);
    const bytes = new TextEncoder().encode('data: {"type":"message.delta","text":"你好 😀"}');
    for (let at = 0; at < bytes.length; at++) {
      line.say({ type: 'stream_chunk', request_id: 'rtc_1', body_base64: encodeBase64(bytes.subarray(at, at + 1)) });
    }
    line.say({ type: 'stream_end', request_id: 'rtc_1' });
    await line.clock.advance(60_000);
    expect(told.join('')).toBe('data: {"type":"message.delta","text":"你好 😀"}END');
    expect(line.heard.map(({ type, action }) => action ?? type)).toEqual(['engine_stream', 'engine_json', 'engine_json']);
  });

  it('has to begin in time, and says once how it ended', async () => {
    const line = await openScriptedLine();
    const leaving = new AbortController();
    const [late, left, failed, stopped, lost] = [
      listen(line),
      listen(line, { ...events, signal: leaving.signal }),
      listen(line),
      listen(line),
      listen(line),
    ];
    for (const request_id of ['rtc_4', 'rtc_5']) line.say({ type: 'stream_chunk', request_id, body_base64: '' });
    line.say({ type: 'error', request_id: 'rtc_3', error: 'gone' });
    await line.clock.advance(1);
    leaving.abort();
    stopped.stop();
    await line.clock.advance(5000);
    line.transport.close();
    expect([late, left, failed, stopped, lost].map(({ told }) => told.join(' ').trim())).toEqual([
      'ERROR request_timeout',
      'ERROR request_aborted',
      'ERROR gone',
      '',
      'ERROR rtc_closed',
    ]);
  });
});

describe('a silent computer', () => {
  it('is asked for a sign of life, and given up after 75 seconds', async () => {
    const line = await openScriptedLine();
    let losses = 0;
    line.transport.onLost = () => losses++;
    line.computer.take = ({ request_id }) => {
      line.say({ type: 'response', request_id });
    };
    await line.clock.advance(250_000);
    expect([line.heard.length, line.heard[0]?.['path'], losses]).toEqual([10, '/agent/health', 0]);
    line.computer.take = () => undefined;
    line.clock.jumpWall(86_400_000);
    await line.clock.advance(74_000);
    expect(line.transport.isOpen).toBe(true);
    await line.clock.advance(2000);
    expect([line.transport.isOpen, losses, line.warnings]).toEqual([false, 1, ['DC 判死：心跳 75s 无回包(主动判死)']]);
  });

  it('is given up earlier when three calls in a row get no answer', async () => {
    const line = await openScriptedLine();
    const calls = async (count: number) => {
      for (let call = 0; call < count; call++) {
        const ended = outcome(line.transport.request(health));
        await line.clock.advance(5000);
        await ended;
      }
    };
    await calls(4);
    expect(line.transport.isOpen).toBe(true);
    await line.clock.advance(31_000);
    await calls(1);
    expect([line.transport.isOpen, line.warnings]).toEqual([false, ['DC 判死：rtc_request_timeout×5']]);
  });
});

it('tells the computer which route is in use, where it counts them', async () => {
  const line = await openScriptedLine({ commitGeneration: 7 });
  let status = 200;
  line.computer.take = ({ request_id, generation }) => {
    line.say({ type: 'response', request_id, status: generation === 7 ? status : 500 });
  };
  const commit = async () => {
    const done = line.transport.commitRoute().then(
      () => 'done',
      (error: unknown) => (error as Error).message,
    );
    await line.clock.advance(1);
    return done;
  };
  const first = await commit();
  status = 409;
  expect([first, await commit()]).toEqual(['done', 'rtc_commit_rejected']);
  expect(line.heard[0]).toEqual({ type: 'request', action: 'rtc_commit', generation: 7, request_id: 'rtc_1', method: 'POST', path: '' });
});

it('takes the offer of a file unless it is too long or a newer channel has taken over', async () => {
  const line = await openScriptedLine();
  const offers: unknown[] = [];
  line.transport.onRelayAttachmentOffer = (offer) => offers.push(offer);
  const offer = (length: number) => {
    const body = JSON.stringify({ name: '' });
    line.say({ type: 'relay_attachment_offer', body_base64: textToBase64(body.replace('""', `"${'x'.repeat(length - body.length)}"`)) });
  };
  for (const length of [100, 6144, 6145]) offer(length);
  line.say({ type: 'relay_attachment_offer', body_base64: textToBase64('no json') });
  await line.clock.advance(1);
  line.transport.retire();
  offer(100);
  await line.clock.advance(1);
  expect(offers).toHaveLength(2);
});
