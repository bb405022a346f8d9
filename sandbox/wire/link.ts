// The line between an asker and a peer: it delays, loses, repeats, reorders and breaks, as the rules say.
import { wait, type Clock } from '../../lib/clock';
import type { Random } from '../../lib/random';
import type { Faults, FaultTarget } from './faults';
import { lineLost, type Lines } from './lines';
import type { Peer, PeerReply } from './peer';

interface Weather {
  readonly clock: Clock;
  readonly random: Random;
  readonly faults: Faults;
  readonly lines: Lines;
}

export function link(peer: Peer, place: Pick<FaultTarget, 'door' | 'computer'>, { clock, random, faults, lines }: Weather): Peer {
  return async (request) => {
    const { pathname, search } = request.url;
    const { release, delayMs = 0, jitterMs = 0, ...trouble } = faults.meet({ ...place, method: request.method, path: pathname + search });
    const delay = delayMs + (jitterMs > 0 ? Math.round(random() * jitterMs) : 0);
    if (delay > 0) await wait(clock, delay, request.signal);
    if (release !== undefined) await Promise.race([release, gone(request.signal)]);
    if (trouble.lose === 'request') throw lineLost();
    if (trouble.answer !== undefined) return trouble.answer;
    const reached = trouble.bytesPerSecond === undefined ? peer : slowly(peer, trouble.bytesPerSecond, clock);
    const { range: _range, ...headers } = request.headers;
    const reply = await lines.along(reached)(trouble.ignoresRange === true ? { ...request, headers } : request);
    if (trouble.replyMs !== undefined) await wait(clock, trouble.replyMs, request.signal);
    if (trouble.repeat === true) await peer(request);
    if (trouble.lose === 'reply') throw lineLost();
    if (trouble.silent === true) await gone(request.signal);
    if (trouble.instead !== undefined) return trouble.instead;
    if (trouble.damaged === true && reply.body instanceof Uint8Array) return { ...reply, body: damaged(reply.body) };
    const { firstPieceMs = 0, pieceMs = 0, dropPiece, repeatPiece, pieceBytes, cutAfter, muteAfter } = trouble;
    const isWhole = [dropPiece, repeatPiece, pieceBytes, cutAfter, muteAfter].every((value) => value === undefined);
    if (isWhole && firstPieceMs === 0 && pieceMs === 0) return reply;
    const chosen = choose(piecesOf(reply), dropPiece, repeatPiece);
    const pieces = pieceBytes === undefined ? chosen : cutInto(chosen, pieceBytes);
    const begun = firstPieceMs > 0 ? after(() => wait(clock, firstPieceMs, request.signal), pieces) : pieces;
    const late = pieceMs > 0 ? travelling(() => wait(clock, pieceMs, request.signal), begun) : begun;
    return { ...reply, body: broken(late, request.signal, cutAfter, muteAfter) };
  };
}

/** A thin line: what is on it can be seen travelling, and cut off half-way. */
function slowly(peer: Peer, bytesPerSecond: number, clock: Clock): Peer {
  const msFor = (bytes: number) => Math.round((bytes / bytesPerSecond) * 1000);
  return async (request) => {
    await wait(clock, msFor(request.body.length), request.signal);
    const reply = await peer(request);
    async function* body() {
      for await (const piece of cutInto(piecesOf(reply), Math.ceil(bytesPerSecond / 10))) {
        await wait(clock, msFor(piece.length), request.signal);
        yield piece;
      }
    }
    return { ...reply, body: body() };
  };
}

function damaged(body: Uint8Array): Uint8Array {
  const at = body.length >> 1;
  return body.map((byte, place) => (place === at ? byte ^ 1 : byte));
}

async function* piecesOf({ body = '' }: PeerReply): AsyncGenerator<string | Uint8Array> {
  if (typeof body === 'string' || body instanceof Uint8Array) yield body;
  else yield* body;
}

async function* after(start: () => Promise<void>, pieces: AsyncIterable<string | Uint8Array>): AsyncGenerator<string | Uint8Array> {
  await start();
  yield* pieces;
}

interface Travelling {
  readonly arrived: Promise<IteratorResult<string | Uint8Array>>;
  readonly next: Promise<Travelling>;
}

/** Many pieces are on their way at once. */
async function* travelling(arrive: () => Promise<void>, pieces: AsyncIterable<string | Uint8Array>): AsyncGenerator<string | Uint8Array> {
  const said = pieces[Symbol.asyncIterator]();
  const follow = (): Travelling => {
    const piece = said.next();
    const own: Travelling = {
      arrived: piece.then((one) => arrive().then(() => one)),
      next: piece.then((one) => (one.done === true ? own : follow())),
    };
    // Whoever has left the line hears nothing of its end.
    for (const promise of [own.arrived, own.next]) promise.catch(() => undefined);
    return own;
  };
  for (let coming = follow(); ; coming = await coming.next) {
    const piece = await coming.arrived;
    if (piece.done === true) return;
    yield piece.value;
  }
}

async function* choose(
  pieces: AsyncIterable<string | Uint8Array>,
  drop: number | string | undefined,
  repeat: number | string | undefined,
): AsyncGenerator<string | Uint8Array> {
  let at = 0;
  for await (const piece of pieces) {
    const text = typeof piece === 'string' ? piece : '';
    const isMeant = (what: number | string | undefined) => (typeof what === 'string' ? text.includes(what) : what === at);
    if (!isMeant(drop)) yield piece;
    if (isMeant(repeat)) yield piece;
    at++;
  }
}

async function* cutInto(pieces: AsyncIterable<string | Uint8Array>, size: number): AsyncGenerator<Uint8Array> {
  for await (const piece of pieces) {
    const bytes = typeof piece === 'string' ? new TextEncoder().encode(piece) : piece;
    for (let at = 0; at < bytes.length; at += size) yield bytes.subarray(at, at + size);
  }
}

async function* broken(
  body: AsyncIterable<string | Uint8Array>,
  signal: AbortSignal,
  cutAfter = Infinity,
  muteAfter = Infinity,
): AsyncGenerator<string | Uint8Array> {
  let pieces = 0;
  const check = async () => {
    if (pieces >= cutAfter) throw lineLost();
    if (pieces >= muteAfter) await gone(signal);
  };
  await check();
  for await (const piece of body) {
    yield piece;
    pieces++;
    await check();
  }
}

/** Rejects when the asker has given up. */
function gone(signal: AbortSignal): Promise<never> {
  return new Promise((_, reject) => {
    const leave = () => {
      reject(lineLost());
    };
    if (signal.aborted) leave();
    else signal.addEventListener('abort', leave, { once: true });
  });
}
