import { expect, it } from 'vitest';
import { createManualClock } from '../../lib/manual-clock';
import { createSeededRandom } from '../../lib/random';
import { createFaults, type FaultRule } from './faults';
import { createLines } from './lines';
import { link } from './link';
import { createMemoryHttp } from './memory-http';
import { createRequestLog } from './request-log';

const words = ['灯', '笼', '店'];

/** What the asker hears of a reply in three pieces, how often the peer was asked, and how long it took. */
async function meet(rule: FaultRule) {
  const clock = createManualClock();
  const random = createSeededRandom(5);
  const faults = createFaults(random);
  const log = createRequestLog(clock);
  faults.add(rule);
  async function* body() {
    yield* words;
  }
  const peer = log.keep(() => Promise.resolve({ status: 200, body: body() }), { door: 'server' });
  const http = createMemoryHttp(() => link(peer, { door: 'server' }, { clock, random, faults, lines: createLines() }));
  const patience = new AbortController();
  clock.schedule(() => {
    patience.abort(new Error('gave up'));
  }, 5000);

  let heard = '';
  let took = 0;
  const ask = async () => {
    try {
      const reply = await http.request({ method: 'GET', url: 'http://server.test/list', signal: patience.signal });
      const decoder = new TextDecoder();
      for await (const piece of reply.pieces()) heard += decoder.decode(piece, { stream: true });
      heard += ` ${reply.status}`;
    } catch (error) {
      heard += ` ${error instanceof TypeError ? 'line lost' : (error as Error).message}`;
    }
    took = clock.monotonic();
  };
  const asked = ask();
  await clock.advance(6000);
  await asked;
  return [heard.trim(), log.find().length, took];
}

it.each<[FaultRule, string, number, number]>([
  [{ path: '/other', lose: 'request' }, '灯笼店 200', 1, 0],
  [{ delayMs: 300 }, '灯笼店 200', 1, 300],
  [{ replyMs: 400 }, '灯笼店 200', 1, 400],
  [{ held: true }, 'gave up', 0, 5000],
  [{ lose: 'request' }, 'line lost', 0, 0],
  [{ lose: 'reply' }, 'line lost', 1, 0],
  [{ repeat: true }, '灯笼店 200', 2, 0],
  [{ silent: true }, 'gave up', 1, 5000],
  [{ answer: { status: 503 } }, '503', 0, 0],
  [{ pieceBytes: 2 }, '灯笼店 200', 1, 0],
  [{ instead: { status: 500 } }, '500', 1, 0],
  [{ firstPieceMs: 900 }, '灯笼店 200', 1, 900],
  [{ pieceMs: 700 }, '灯笼店 200', 1, 700],
  [{ dropPiece: 1 }, '灯店 200', 1, 0],
  [{ dropPiece: '店', repeatPiece: '灯' }, '灯灯笼 200', 1, 0],
  [{ cutAfter: 2 }, '灯笼 line lost', 1, 0],
  [{ muteAfter: 1 }, '灯 gave up', 1, 5000],
])('a line with %j', async (rule, heard, arrived, took) => {
  expect(await meet(rule)).toEqual([heard, arrived, took]);
});
