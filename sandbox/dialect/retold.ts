// Replies and events in the second dialect: the same facts in other words.
import { fieldsOf, isNumber, isRecord, isText, parseJson, type JsonRecord } from '../../lib/json';
import type { Peer, PeerReply, PeerRequest } from '../wire/peer';
import type { Door } from '../wire/request-log';
import type { Dialect, Difference } from './dialect';

/**
 * A reply whose body is known to be text, so that it can be parsed again or get something put
 * before it.
 */
type TextReply = PeerReply & { readonly body: string };
type Say = (value: JsonRecord) => unknown;

/** Changes every field whose name fits, however deep it lies. */
const everywhere = (names: RegExp, change: (field: unknown) => unknown): Say => {
  // A field whose name fits goes to `change` whole and is not searched further; the others are
  // walked. For ids as numbers, `{ id: '12', items: [{ id: '7' }] }` becomes `{ id: 12, items: [{
  // id: 7 }] }`.
  const walk = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(walk);
    if (!isRecord(value)) return value;
    return Object.fromEntries(Object.entries(value).map(([name, field]) => [name, names.test(name) ? change(field) : walk(field)]));
  };
  return walk;
};
/**
 * At most 15 digits, because every such number is held exactly; 16 digits can go beyond what a
 * double holds. Text such as '-3' or '1.5' stays as it is.
 */
const asNumber = (value: unknown) => (isText(value) && /^\d{1,15}$/.test(value) ? Number(value) : value);
const asText = (value: unknown) => (isNumber(value) ? String(value) : value);
/**
 * A number is taken as milliseconds: 0 becomes '1970-01-01T00:00:00.000Z'. One outside the range
 * of dates would make `toISOString` throw.
 */
const asDate = (value: unknown) => (isNumber(value) ? new Date(value).toISOString() : value);
/**
 * Turns only the lists that stand directly in the record, and as copies, so the lists of the peer
 * keep their order.
 */
const turned: Say = (value) =>
  Object.fromEntries(Object.entries(value).map(([name, field]) => [name, Array.isArray(field) ? field.toReversed() : field]));

/** Of a prompt that waits it has to be said that it does, and where. */
const bareAcceptance: Say = ({ status, execution, clientRequestId: _id, queueDepth: _depth, ...more }) =>
  status === 'accepted' && execution === 'confirmed' ? more : { ...more, status, ...(status === 'queued' ? {} : { execution }) };

/** What changes at which address, written as "GET /path". */
const rules: readonly (readonly [Difference, at: RegExp, Say])[] = [
  ['numbers', /\/(accounts|apikey-pool)$|\/user\/cards|\/billing\/statement$/, everywhere(/^(statement_)?id$/, asNumber)],
  ['figures', /\/user\/profile$/, everywhere(/^id$/, asText)],
  ['figures', /\/(oauth\/token|auth\/login\/\w+)$/, everywhere(/^user_id$/, asText)],
  ['figures', /\/mobile\/devices/, everywhere(/^last_seen_at$/, asText)],
  ['figures', /\/user\/points$/, everywhere(/^balanceUcr$/, asNumber)],
  ['times', /\/(accounts|apikey-pool)$/, everywhere(/^(expiresAt|resetsAt|addedAt)$/, asDate)],
  ['lists', /^GET .*(\/mobile\/devices|\/agent\/(sessions|ext\/list|permissions|questions|providers|models)|\/user\/friends)$/, turned],
  ['acceptance', /^POST .*\/prompt$/, bareAcceptance],
];

/** Here it is agreed that every field is there, if only to say nothing; but for the cursor of the last page. */
const isStrict =
  /profile=mobile-|\/agent\/(models|providers)$|model-selection\/workspace|\/fs\/list|\/usage\/stats|\/user\/friends|\/cards\/conversations|\/heavy-transfers/;
/** Records by names of their own: a further field would be a further entry. */
const isTable = /\/agent\/sessions\/status$/;
/** What somebody else has written, to be handed on as it is. */
const isContent = /^(args|metadata|output|payload|schedule|flags|result|card|cost|document|manifest|state)$/;
/**
 * A fitting name is not enough: `say` also looks at the size of the number before it treats it as
 * a time.
 */
const isMoment = /^(createdAt|updatedAt|created|updated|startedAt|endedAt|timestamp|ts|at|turnStartedAt|lastFiredAt|nextFireAt|firedAt)$/;
/** Writes of which no phone wants to know more than that they were done. */
const isUnread =
  /^(POST|PUT|PATCH|DELETE) .*\/agent\/(providers|permissions|questions|sessions\/[^/]+$|settings\/display-style|workspace\/meta|diag|usage\/sync-now)/;

/** These names are agreed on, some of them for one question only. */
const isAgreed = (code: string, path: string) =>
  /^mobile\.|stale_cursor|^configuration\.partial_success$|^asset\.not_found$/.test(code) ||
  (path.includes('/archive/') && code.endsWith('.not_found'));
/**
 * Looked up by the code the peer gave, before it is renamed. A code that is not here keeps its
 * status.
 */
const otherStatus: Readonly<Record<string, number>> = {
  'session.not_found': 410,
  'staging.not_found': 422,
  address_expired: 410,
  upload_offset: 416,
  upload_incomplete: 422,
  message_not_queued: 409,
  level_unknown: 422,
  folder_exists: 400,
  rtc_unavailable: 501,
  device_offline: 424,
};

/** Every record with the fields of all. */
function levelled(entries: readonly unknown[]): readonly unknown[] {
  // Collects the names over the whole list first, as a later record may have one that the first
  // lacks: `[{ a: 1 }, { b: 2 }]` becomes `[{ a: 1, b: null }, { a: null, b: 2 }]`.
  const names = new Set(entries.flatMap((entry) => Object.keys(fieldsOf(entry))));
  return entries.map((entry) => (isRecord(entry) ? Object.fromEntries(Array.from(names, (name) => [name, entry[name] ?? null])) : entry));
}

/**
 * Wraps a peer and changes its replies on the way out; the request reaches it untouched. Each
 * change goes through `dialect.or`, so each difference can be heard alone, and the dialect may
 * turn while the world runs.
 */
export function retold(peer: Peer, dialect: Dialect, door: Door): Peer {
  const isService = ['account', 'server', 'market'].includes(door);
  // Retells a value from the inside out. `strict` passes down to everything below and protects
  // fields that say nothing; `isOne` tells whether a record may get a further field.
  const say = (value: unknown, strict: boolean, isOne = true): unknown => {
    if (Array.isArray(value)) {
      // The entries are told first, so a field that was dropped for saying nothing can return as
      // null. `[{ a: 1, b: '' }, { a: 2, b: 'x' }]` loses the first `b` and then has it again as
      // null.
      const entries = value.map((entry) => say(entry, strict));
      return strict ? entries : dialect.or('gaps', entries, levelled);
    }
    if (!isRecord(value)) return value;
    const all = Object.entries(value);
    // At the doors of a service 0 and false say nothing either; elsewhere they are facts and stay.
    const isNothing = (field: unknown) =>
      field === null || field === '' || (Array.isArray(field) && field.length === 0) || (isService && (field === 0 || field === false));
    const saysNothing = ([name, field]: readonly [string, unknown]) =>
      strict ? name === 'nextCursor' && field === null : isNothing(field);
    const told = dialect.or('nothing', all, () => all.filter((field) => !saysNothing(field)));
    const fields = told.map(([name, field]): [string, unknown] => {
      // The limit keeps figures in seconds out: 1,700,000,000 stays, while 1,700,000,000,000 gets
      // a quarter of a millisecond more.
      if (isNumber(field)) return [name, field > 1e12 && isMoment.test(name) ? dialect.or('times', field, (at) => at + 0.25) : field];
      // A record directly in a field gets the further field only under the name `message`. Records
      // in a list get it regardless, because the list does not pass `isOne` on. What lies under
      // `questions` is strict from there on.
      return [name, isContent.test(name) ? field : say(field, strict || name === 'questions', name === 'message')];
    });
    // Turned before the further field is added, so that one stays last: `id, name` becomes `name,
    // id, x-told-by`.
    const ordered = dialect.or('keys', fields, () => fields.toReversed());
    return Object.fromEntries(isOne ? dialect.or('more', ordered, () => [...ordered, ['x-told-by', { second: true }]]) : ordered);
  };

  const tell = (value: unknown, { method, url }: PeerRequest): unknown => {
    const address = `${method} ${url.pathname}`;
    const isSync = url.search.includes('profile=mobile-');
    const fitting = isSync ? [] : rules.filter(([, at]) => at.test(address));
    // Several rules can fit one address, and each works on what the one before it has made: for
    // `/accounts` first the ids become numbers, then the times become dates. A request with a
    // mobile profile skips them all.
    const said = fitting.reduce((known, [difference, , change]) => dialect.or(difference, known, () => change(fieldsOf(known))), value);
    return say(said, isStrict.test(url.href), !isTable.test(url.pathname));
  };

  const written = (value: unknown) =>
    dialect.or('letters', JSON.stringify(value), (text) =>
      text.replace(/[\u0080-\uffff]/g, (letter) => `\\u${letter.charCodeAt(0).toString(16).padStart(4, '0')}`),
    );

  const refuse = (reply: TextReply, { error, ...more }: JsonRecord, { url: { pathname } }: PeerRequest): TextReply => {
    // An error may be a record with a code or the code itself; both forms give the same text here.
    const code = String(fieldsOf(error)['code'] ?? error);
    const isPlain = ['account', 'market'].includes(door) || pathname.includes('/heavy-transfers') || isAgreed(code, pathname);
    if (isPlain) return reply;
    // 'session.not_found' becomes 'other.session_not_found'.
    const other = `other.${code.replace('.', '_')}`;
    // The form of the error changes along with its name: `{ error: { code: 'x' } }` becomes `{
    // error: 'other.x' }`, and `{ error: 'x' }` becomes `{ error: { code: 'other.x' } }`. Fields
    // beside the error are kept.
    return {
      ...reply,
      status: dialect.or('statuses', reply.status, (status) => otherStatus[code] ?? status),
      body: dialect.or('refusals', reply.body, () => JSON.stringify({ ...more, error: isRecord(error) ? other : { code: other } })),
    };
  };

  const tellEvent = (event: JsonRecord, isNumbered: boolean): JsonRecord => {
    const { type, data } = event;
    // The heartbeat that follows says the same.
    if (type === 'server.connected') return dialect.or('greetings', event, () => ({ type, data }));
    const said = fieldsOf(say(event, String(type).startsWith('session.view')));
    const { ts: _ts, ...undated } = said;
    const told = dialect.or('stamps', said, () => undated);
    // Only the `seq` of the event itself goes, and only when its frame begins with an id line;
    // otherwise the number would be lost altogether.
    const { seq: _seq, ...unnumbered } = told;
    // A queue without a number of its own would count as one that was told aside.
    return isNumbered && type !== 'queue.snapshot' ? dialect.or('places', told, () => unnumbered) : told;
  };

  // Relies on each piece being one whole frame: the id is looked for at its very start, and only
  // the first data line is retold. A frame without data keeps its words.
  async function* events(body: AsyncIterable<string | Uint8Array>) {
    let greeting = ': hello\r\n\r\n';
    for await (const piece of body) {
      const frame = String(piece);
      const isNumbered = frame.startsWith('id: ');
      // The replacement is a function, so a `$` in the data is not taken for a pattern.
      const text = frame.replace(
        /^data: (.*)$/m,
        (_, data: string) => `data: ${written(tellEvent(fieldsOf(parseJson(data)), isNumbered))}`,
      );
      // `id: 7\ndata: {}\n\n` becomes `id:7\r\ndata:{}\r\n\r\n`. The JSON is not torn by this,
      // because its own line breaks are escaped. The greeting stands before the first frame only.
      yield dialect.or('frames', text, () => greeting + text.replace(/^(\w+): /gm, '$1:').replaceAll('\n', '\r\n'));
      greeting = '';
    }
  }

  /** Only what goes through the internet meets one. The link service is asked for 200. */
  const throughProxy = (reply: TextReply, { method, url }: PeerRequest): PeerReply => {
    if (['lan', 'channel', 'tunnel'].includes(door)) return reply;
    const isMade = method === 'POST' && reply.status === 200 && !url.pathname.startsWith('/link/');
    // Runs after the retelling, so the mark before the body is not in the way of parsing here.
    return dialect.or('proxy', reply, () => ({ ...reply, status: isMade ? 201 : reply.status, body: `\uFEFF${reply.body}` }));
  };

  return async (request) => {
    const reply = await peer(request);
    const { body = '', headers = {}, status } = reply;
    const type = headers['content-type'] ?? '';
    // What the cloud hands on has been said by the computer.
    const isHandedOn = door === 'server' && request.url.pathname.includes('/agent/');
    // Asked once the peer has replied, so a turn of the dialect during a long request already
    // counts for its reply.
    if (!dialect.isSecond) return reply;
    // Events leave here without passing the proxy, which needs a body of text.
    if (type.startsWith('text/event-stream') && !isHandedOn && !isText(body) && !(body instanceof Uint8Array))
      return { ...reply, body: events(body) };
    if (!type.startsWith('application/json') || !isText(body)) return reply;
    const own: TextReply = { ...reply, body };
    // Retelling this again would reverse the fields a second time and so restore their order; only
    // the proxy is still to come.
    if (isHandedOn) return throughProxy(own, request);
    if (status >= 400) return throughProxy(refuse(own, fieldsOf(parseJson(body)), request), request);
    // Compared as text, so a reply that says anything more than this is told in full. The 204 has
    // neither body nor headers.
    if (body === '{"ok":true}' && isUnread.test(`${request.method} ${request.url.pathname}`))
      return dialect.or('silence', reply, () => ({ status: 204 }));
    return throughProxy({ ...reply, body: written(tell(parseJson(body), request)) }, request);
  };
}
