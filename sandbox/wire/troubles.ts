// Troubles that have a name, as rules for `world.faults.add`. Finer ones are written where they are needed.
import type { FaultRule } from './faults';

const answer = (status: number, body: unknown) => ({
  status,
  headers: { 'content-type': 'application/json' },
  body: JSON.stringify(body),
});
const engineError = (status: number, code: string) => answer(status, { error: { code } });
const file = { path: '/agent/asset/open/' } as const;
const events = { path: '/agent/events' } as const;

export const troubles = {
  /** The line of events breaks after so many of them; the first two say where the log stands. */
  cutEvents: (after: number): FaultRule => ({ ...events, cutAfter: after, times: 1 }),
  /** It stays open and says nothing more. */
  muteEvents: (after: number): FaultRule => ({ ...events, muteAfter: after, times: 1 }),
  refuseEvents: (): FaultRule => ({ ...events, times: 1, answer: answer(401, { error: 'token_expired' }) }),
  slowEvents: (firstPieceMs: number): FaultRule => ({ ...events, firstPieceMs }),
  /** Answers overtake what the line tells. */
  lateEvents: (pieceMs: number): FaultRule => ({ ...events, pieceMs }),
  /** One event is missing, or comes twice: the one at a place, or all that contain a text. */
  dropEvent: (dropPiece: number | string): FaultRule => ({ ...events, dropPiece }),
  repeatEvent: (repeatPiece: number | string): FaultRule => ({ ...events, repeatPiece }),

  /** The cut that a read names is too old: once it is read again, twice in a row it is not. */
  staleCut: (times = 1): FaultRule => ({ path: 'cutId=', times, answer: engineError(409, 'mobile.cut_stale') }),
  refuse: (path: string, status: number, code: string, times = Infinity): FaultRule => ({ path, times, answer: engineError(status, code) }),
  slow: (path: string, delayMs: number, times = Infinity): FaultRule => ({ path, delayMs, times }),
  /** Some portal on the way answers with a page of its own. */
  portal: (path = '/', times = Infinity): FaultRule => ({
    path,
    times,
    answer: {
      status: 200,
      headers: { 'content-type': 'text/html' },
      body: '<!doctype html><title>Hotel Wi-Fi</title><h1>Please sign in</h1>',
    },
  }),

  /** A photo takes seconds. */
  slowFiles: (): readonly FaultRule[] =>
    ['/agent/asset/', '/staging', '/history-attachment'].map((path) => ({ path, bytesPerSecond: 400_000 })),
  /** An address of a file that is not good any more, or answers with something else than it should. */
  refuseFile: (): FaultRule => ({ ...file, times: 1, answer: answer(403, { error: 'address_expired' }) }),
  wholeFile: (): FaultRule => ({ ...file, times: 1, ignoresRange: true }),
  damageFile: (times = 1): FaultRule => ({ ...file, times, damaged: true }),
  /** Older messages are asked for by a cursor that the computer has forgotten. */
  staleCursor: (): FaultRule => ({ path: 'cursor=before-', times: 1, answer: engineError(409, 'history.stale_cursor') }),

  /** A mini app's package whose digest is another one's. */
  damagedPackage: (): FaultRule => ({
    path: '/bundle',
    times: 1,
    answer: answer(200, {
      sha256: '0'.repeat(64),
      contentHash: '0'.repeat(64),
      zipBase64: 'AAAA',
      files: ['index.html'],
      version: '1.2.0',
    }),
  }),
  /** What an app asked for may have begun: nobody knows. */
  unsureJob: (): FaultRule => ({
    path: '/agent/sysapp/',
    method: 'POST',
    times: 1,
    answer: answer(409, {
      status: 'acceptance_unknown',
      recoverable: true,
      clientRequestId: 'cr_unsure',
      error: { code: 'acceptance_unknown', message: '电脑还不能确认是否已经收到' },
    }),
  }),
  refuseAccess: (): FaultRule => ({
    door: 'market',
    answer: answer(200, { ok: true, data: { allowed: false, visibility: 'private', listed: true, source: 'marketplace' } }),
  }),
  refuseFavorites: (): FaultRule => ({
    path: '/market/favorites',
    method: 'POST',
    answer: answer(200, { ok: false, error: '不支持的收藏操作' }),
  }),
  /** Favourites of another account, whose clients have counted further than this phone. */
  strangersFavorites: (): FaultRule => ({
    path: '/market/favorites',
    answer: answer(200, { ok: true, userId: '1', state: { entries: {}, order: [], category: '全部', clients: { desk: 900 } } }),
  }),

  friendsDown: (): readonly FaultRule[] =>
    ['/api/v1/user/friends', '/api/v1/user/cards', '/agent/frends/'].map((path) => ({
      path,
      answer: answer(503, { error: 'unavailable' }),
    })),
  largeAnswer: (): FaultRule => ({
    path: '/api/v1/user/friends',
    times: 1,
    answer: answer(200, { items: [], more: 'x'.repeat(300_000) }),
  }),
  /** The password of a company's account proves nothing to its computers. */
  restrictedAccount: (): FaultRule => ({
    path: '/share/client/finish',
    answer: answer(200, { ok: false, error: { code: 'enterprise_account_restricted' } }),
  }),

  refuseSpeech: (): FaultRule => ({ path: '/agent/asr', times: 1, answer: answer(400, { error: 'speech_unclear' }) }),
  slowSpeech: (): FaultRule => ({ path: '/agent/asr', delayMs: 7000 }),

  /** The computer does what it is asked, and the phone never hears of it. */
  loseReply: (path: string, times = 1): FaultRule => ({ door: 'tunnel', path, times, lose: 'reply' }),
  /** It does it, and says that only a part of it worked. */
  partialSuccess: (path: string): FaultRule => ({
    door: 'tunnel',
    method: 'POST',
    path,
    times: 1,
    instead: engineError(500, 'configuration.partial_success'),
  }),

  /** Signs the phone out. */
  refuseRefresh: (): FaultRule => ({ path: '/oauth/token', answer: answer(400, { error: 'invalid_grant' }) }),
  /** A computer that is reached in the home network says that it is another one. */
  foreignAddress: (computer: string): FaultRule => ({
    door: 'lan',
    computer,
    path: '/agent/health',
    answer: answer(200, { ok: true, lan_addr: 'http://192.0.2.7:4600' }),
  }),
} as const;
