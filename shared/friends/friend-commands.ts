// Everything that can be asked about friends, as one command: an operation and its parameters. The computer takes it as it is, the
// account service as the request that belongs to it.
import { isNumber, isRecord, isText, isWholeUpTo, type JsonRecord } from '../../lib/json';
import { exceedsUtf8 } from '../../lib/utf8';
import { FriendCommandError } from './friend-command-error';
import { inviteToken } from './invite-token';

/** Which parameters an operation takes. */
export const relationshipOperations = {
  'human.begin': ['purpose', 'target'],
  'human.verify': ['purpose', 'target', 'id', 'x'],
  'invite.phone': ['phone', 'humanProof'],
  list: ['cursor', 'limit'],
  search: ['orvoId', 'phone', 'cursor', 'limit'],
  show: ['peer'],
  add: ['invite'],
  remove: ['peer'],
  remark: ['peer', 'name'],
  block: ['peer'],
  unblock: ['peer'],
  'blocked.list': ['cursor', 'limit'],
  'requests.list': ['direction', 'cursor', 'limit'],
  'requests.accept': ['id'],
  'requests.decline': ['id'],
  'requests.withdraw': ['id'],
  'invite.create': [],
  'invite.list': ['cursor', 'limit'],
  'invite.revoke': ['id'],
  'notifications.list': ['cursor', 'limit', 'unread'],
  'notifications.unread-count': [],
  'notifications.read': ['id'],
  'notifications.read-all': ['through'],
  'devices.list': ['peer'],
  'devices.register': [],
  'devices.revoke': ['device'],
  send: ['to', 'text', 'idempotencyKey', 'sourceSessionId'],
  reply: ['request', 'text', 'idempotencyKey', 'sourceSessionId'],
  status: ['request'],
  'inbox.list': ['limit'],
  'outbox.list': ['limit'],
  sync: [],
  doctor: [],
  'permissions.show': [],
  'conversations.list': ['before', 'limit'],
  'messages.list': ['conversation', 'before', 'after', 'around', 'limit'],
  'messages.read': ['conversation', 'throughSeq'],
  'messages.read-all': ['throughSeq', 'through'],
  'events.sync': ['cursor'],
} as const;
/**
 * Taken from the keys of the table, so a new operation starts there. Its parameter names also need
 * an entry in `grammar`, whose keys are plain strings, so the type checker will not report a
 * missing one.
 */
export type FriendOperation = keyof typeof relationshipOperations;

interface RelationshipCommand {
  readonly operation: FriendOperation;
  /**
   * What the grammars answered, for example trimmed text, and not the object the caller passed in.
   */
  readonly params: JsonRecord;
}

interface RelationshipRequest {
  readonly method: 'GET' | 'POST' | 'PUT' | 'DELETE';
  /**
   * Relative to the friends root in the rows of `requests`; `relationshipRequest` puts the root in
   * front.
   */
  readonly path: string;
  readonly body?: object;
}

/**
 * The largest signed 64-bit integer, kept as text because a JavaScript number cannot hold it
 * exactly.
 */
const LARGEST_ID = '9223372036854775807';
const uuid = /^[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}$/i;
/**
 * Pattern source without anchors, so that longer patterns can embed it. Whoever uses it alone must
 * add `^` and `$`, or any text containing a match would pass.
 */
const opaque = '[A-Za-z\\d][\\w-]{0,127}';
const account = '[1-9]\\d{0,18}';
export const MOBILE_NUMBER = /^1[3-9]\d{9}$/;

/**
 * Two texts of 19 digits compare as strings just as they would as numbers, and a shorter one is
 * always below the limit. So ...807 passes, ...808 does not, and `07` already fails the pattern.
 */
const isAccountId = (text: string) => new RegExp(`^${account}$`).test(text) && (text.length < LARGEST_ID.length || text <= LARGEST_ID);
const isAddress = (text: string) =>
  text.length <= 256 &&
  // oxlint-disable-next-line no-control-regex
  !/[\s\0-\x1f]/.test(text) &&
  new RegExp(`^(${account}(/${opaque})?|@[^.]+(\\.[^.]+)?)$`).test(text);
const isConversation = (text: string) => new RegExp(`^(person:${account}|device:${account}:${account}:${opaque})$`).test(text);
const isEventCursor = (text: string) => text.length <= 4096 && /^[\w-]+\.[\w-]+\.[\w-]+$/.test(text);
const isLetter = (text: string) => text.trim() !== '' && !/[\ud800-\udfff]/u.test(text) && !exceedsUtf8(text, 15_000);
// oxlint-disable-next-line no-control-regex
const hasControls = (text: string) => /[\0-\x1f\x7f]/.test(text);

/** The value as it is sent; undefined for one that is not valid. */
type Grammar = (value: unknown, operation: FriendOperation) => unknown;

/**
 * Answers the value unchanged. The operation is handed on because the meaning of `cursor` depends
 * on it.
 */
const text =
  (fits: (text: string, operation: FriendOperation) => boolean): Grammar =>
  (value, operation) =>
    isText(value) && fits(value, operation) ? value : undefined;
const oneOf = (...values: readonly string[]) => text((value) => values.includes(value));
const like = (pattern: RegExp) => text((value) => pattern.test(value));
/**
 * Zero can be a valid answer, as for `x` and `throughSeq`, so users of a grammar must compare with
 * undefined and not test for truth.
 */
const whole =
  (least: number, most = Number.MAX_SAFE_INTEGER): Grammar =>
  (value) =>
    isWholeUpTo(most)(value) && value >= least ? value : undefined;
/**
 * The tests see the untrimmed value: outer spaces count towards a length, and a tab or line break
 * is refused even at the ends. The answer may be empty, which is how a name of one space becomes
 * an empty remark.
 */
const trimmed =
  (fits: (text: string) => boolean): Grammar =>
  (value) =>
    isText(value) && !hasControls(value) && fits(value) ? value.trim() : undefined;
const line = trimmed((value) => value.trim() !== '' && value.length <= 128);

/**
 * Operations whose cursor is something other than an account id. One that is not named here falls
 * back to `isAccountId`, so a uuid is refused as the cursor of `list`.
 */
const cursors: Partial<Record<FriendOperation, (text: string) => boolean>> = {
  'notifications.list': isEventCursor,
  'events.sync': isEventCursor,
  'requests.list': (cursor) => uuid.test(cursor),
  'invite.list': (cursor) => uuid.test(cursor),
};

/**
 * One grammar for each parameter name, shared by all operations that take it: a change to `limit`
 * or `id` reaches every one of them.
 */
const grammar: Readonly<Record<string, Grammar>> = {
  purpose: oneOf('friend.phone', 'friend.share.code', 'friend.share.finish'),
  x: whole(0, 272),
  humanProof: like(uuid),
  peer: text(isAccountId),
  text: text(isLetter),
  to: text(isAddress),
  conversation: text(isConversation),
  before: whole(1),
  after: whole(1),
  around: whole(1),
  throughSeq: whole(0),
  request: like(new RegExp(`^${opaque}$`)),
  idempotencyKey: like(new RegExp(`^${opaque}$`)),
  sourceSessionId: like(new RegExp(`^${opaque}$`)),
  device: like(new RegExp(`^${opaque}$`)),
  id: like(uuid),
  through: text(isEventCursor),
  cursor: text((cursor, operation) => (cursors[operation] ?? isAccountId)(cursor)),
  unread: oneOf('true'),
  limit: whole(1, 100),
  invite: inviteToken,
  direction: oneOf('incoming', 'outgoing'),
  name: trimmed((name) => Array.from(name).length <= 50),
  target: line,
  phone: line,
  orvoId: line,
};

/** Whoever takes one of these needs it. */
const needed = ['peer', 'id', 'invite', 'name', 'through', 'device', 'to', 'text', 'request', 'conversation', 'throughSeq'];

/** What an operation asks besides. */
const rules: Partial<Record<FriendOperation, (params: JsonRecord) => boolean>> = {
  'human.begin': isAboutTarget,
  'human.verify': (params) => params['x'] !== undefined && isAboutTarget(params),
  'invite.phone': ({ phone, humanProof }) => isText(phone) && MOBILE_NUMBER.test(phone) && humanProof !== undefined,
  // Exactly one of the two. With both given or both absent the sides are equal, and the search is
  // refused.
  search: ({ orvoId, phone }) => (orvoId === undefined) !== (phone === undefined),
  'messages.list': (params) => ['before', 'after', 'around'].filter((name) => params[name] !== undefined).length <= 1,
};

/**
 * A phone purpose needs a mobile number as its target, the two share purposes a uuid. It has to
 * stay a function declaration, since `rules` refers to it further up and relies on hoisting.
 */
function isAboutTarget({ purpose, target }: JsonRecord): boolean {
  return purpose !== undefined && isText(target) && (purpose === 'friend.phone' ? MOBILE_NUMBER : uuid).test(target);
}

/**
 * Only own keys count; a plain lookup would also find `toString` on the prototype.
 */
const isOperation = (value: unknown): value is FriendOperation => isText(value) && Object.hasOwn(relationshipOperations, value);

/**
 * Throws the same code whatever was wrong, so the caller does not learn which parameter failed.
 */
export function validateRelationshipCommand(command: unknown): RelationshipCommand {
  const valid = readCommand(command);
  if (valid === undefined) throw new FriendCommandError('invalid_request');
  return valid;
}

/**
 * Collects the answers of the grammars in a new object and gives up at the first parameter that
 * fails. Needed parameters and the operation's own rule come last, since they concern the command
 * as a whole.
 */
function readCommand(command: unknown): RelationshipCommand | undefined {
  if (!isRecord(command) || Object.keys(command).some((key) => key !== 'operation' && key !== 'params')) return undefined;
  const { operation, params } = command;
  if (!isOperation(operation) || !isRecord(params)) return undefined;
  const taken: readonly string[] = relationshipOperations[operation];
  const valid: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(params)) {
    // An unknown name and a refused value end alike. A parameter that is present but undefined is
    // refused too, not taken as absent.
    const stored = taken.includes(name) ? grammar[name]?.(value, operation) : undefined;
    if (stored === undefined) return undefined;
    valid[name] = stored;
  }
  // `hasOwn` lets 0 and the empty text count as given. `devices.list` is exempt because its
  // `peer`, needed elsewhere, is optional there.
  const lacks = taken.some((name) => needed.includes(name) && !Object.hasOwn(valid, name) && operation !== 'devices.list');
  // An operation without a rule yields undefined here, so only an outright false may refuse.
  return lacks || rules[operation]?.(valid) === false ? undefined : { operation, params: valid };
}

/**
 * Leaves out undefined values, so rows can pass optional parameters straight on. `URLSearchParams`
 * does the escaping: `a&b c` becomes `a%26b+c`.
 */
const get = (path: string, query: JsonRecord = {}): RelationshipRequest => {
  const given = Object.entries(query).flatMap(([name, value]) => (isText(value) || isNumber(value) ? [[name, String(value)]] : []));
  return { method: 'GET', path: given.length === 0 ? path : `${path}?${new URLSearchParams(given).toString()}` };
};
/**
 * Without a body the key is missing altogether, not present as undefined.
 */
const post = (path: string, body?: object): RelationshipRequest => ({ method: 'POST', path, ...(body && { body }) });
const remove = (path: string): RelationshipRequest => ({ method: 'DELETE', path });

/** What only the user's own computer can do has no row. */
const requests: Partial<Record<FriendOperation, (params: JsonRecord) => RelationshipRequest | undefined>> = {
  'human.begin': (params) => post('/human/begin', params),
  'human.verify': (params) => post('/human/verify', params),
  'invite.phone': (params) => post('/invites/phone', params),
  list: ({ cursor, limit }) => get('', { before: cursor, limit }),
  // The rule for `search` has made sure that just one of the two is there, so a missing `phone`
  // means that `q` holds the `orvoId`.
  search: ({ orvoId, phone, cursor, limit }) =>
    get('/search', { q: orvoId ?? phone, type: phone === undefined ? 'orvo_id' : 'phone', cursor, limit }),
  // Values enter paths unescaped, here and below. That relies on the grammars of `peer`, `id` and
  // `device`, which let no slash, dot or question mark through; loosening one would let a value
  // change the route.
  show: ({ peer }) => get(`/${String(peer)}`),
  add: ({ invite }) => post('/invites/claim', { token: invite }),
  remove: ({ peer }) => remove(`/${String(peer)}`),
  remark: ({ peer, name }) => ({ method: 'PUT', path: `/${String(peer)}/remark`, body: { remark: name } }),
  block: ({ peer }) => post(`/${String(peer)}/block`),
  unblock: ({ peer }) => remove(`/${String(peer)}/block`),
  'blocked.list': ({ cursor, limit }) => get('/blocks', { before: cursor, limit }),
  'requests.list': ({ direction, cursor, limit }) => get('/requests', { direction, cursor, limit }),
  'requests.accept': ({ id }) => post(`/requests/${String(id)}/accept`),
  'requests.decline': ({ id }) => post(`/requests/${String(id)}/decline`),
  'requests.withdraw': ({ id }) => post(`/requests/${String(id)}/withdraw`),
  'invite.create': () => post('/invites'),
  'invite.list': ({ cursor, limit }) => get('/invites', { cursor, limit }),
  'invite.revoke': ({ id }) => remove(`/invites/${String(id)}`),
  'notifications.list': ({ cursor, limit, unread }) => get('/notifications', { cursor, limit, unread }),
  'notifications.unread-count': () => get('/notifications/unread-count'),
  'notifications.read': ({ id }) => post(`/notifications/${String(id)}/read`),
  'notifications.read-all': ({ through }) => post('/notifications/read-all', { throughCursor: through }),
  'devices.list': ({ peer }) => (peer === undefined ? get('/devices') : undefined),
  'devices.revoke': ({ device }) => remove(`/devices/${String(device)}`),
};

/** The command as a request to the account service. */
export function relationshipRequest(command: unknown): RelationshipRequest {
  const { operation, params } = validateRelationshipCommand(command);
  // Undefined for an operation without a row, and also for a row that declines, as `devices.list`
  // does when given a peer.
  const request = requests[operation]?.(params);
  if (request === undefined) throw new FriendCommandError('local_device_operation_required');
  // The spread comes first so that the full path replaces the relative one. For `list` without
  // parameters that is the root alone.
  return { ...request, path: `/api/v1/user/friends${request.path}` };
}
