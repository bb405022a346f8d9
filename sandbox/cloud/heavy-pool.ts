// The paid storage at the cloud server: what phones leave there for their computers, and what these leave for phones. Only what is
// taken out costs money, and each part of it once.
import { createCipheriv, createHash } from 'node:crypto';
import { DAY } from '../../lib/clock';
import type { Clock } from '../../lib/clock';
import { joinBytes } from '../../lib/join-bytes';
import { isWhole } from '../../lib/json';
import { makeUuid, type Random } from '../../lib/random';
import { isSha256 } from '../../lib/sha256';
import { type HeavyTransfer, type Parts, POOL } from '../../shared/heavy-pool/transfer';
import type { AccountService } from '../account/account-service';
import { digestOf } from '../digest';
import type { PeerReply } from '../wire/peer';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';
import { createHeavyMoney, type HeavyMoney } from './heavy-money';
import type { KeptFile } from './parcels';

/**
 * Holds transfers in memory, with the handlers by which phones fill and read them and the methods
 * by which computers collect and lend files. An upload goes from an order through signed parts to
 * complete, where the digest is checked. A download goes from a signed read to locked bytes, and
 * then to a receipt that charges the bill and gives out the key. Signed tokens link these steps:
 * each names exactly what it was made for, and the key of a read is derived from it. Room is
 * counted from the transfers themselves, and money is left to the bills.
 */
type Bill = ReturnType<HeavyMoney['open']>;

interface Transfer extends Omit<HeavyTransfer, 'receivedBytes'> {
  readonly requestId?: string;
  readonly expiresAt: number;
  readonly bill: Bill;
  /**
   * In the order of the file, without gaps. A file that a computer leaves is one single part,
   * however large it is.
   */
  readonly parts: Uint8Array[];
  /** Which reads were paid for. */
  readonly reads: Set<string>;
  state: 'draft' | 'uploading' | 'complete' | 'cancelled' | 'expired';
  isTaken: boolean;
}

interface HeavyPoolOptions {
  readonly clock: Clock;
  readonly random: Random;
  readonly account: Pick<AccountService, 'personOf'>;
  /** Whose computer it is. */
  readonly ownerOf: (computer: string) => number | undefined;
}

export type HeavyPool = ReturnType<typeof createHeavyPool>;

const PART = 1_048_576;
const ROOM = 2_147_483_648;
const SIGNED_MS = 60_000;
/** How long a computer works on a video. */
const CUTTING_MS = 6000;

/**
 * Callers write "return refuse(...)" although it never returns: TypeScript needs the return to
 * know that the value checked before is there afterwards.
 */
const refuse = (status: number, error: string): never => {
  throw new Refusal(json({ error }, status));
};

export function createHeavyPool({ clock, random, account, ownerOf }: HeavyPoolOptions) {
  const money = createHeavyMoney(clock);
  const transfers = new Map<string, Transfer>();
  // Tokens stay listed after their time, so that a late one can be told from an unknown one.
  const signed = new Map<string, { readonly for: string; readonly until: number }>();
  const newId = () => makeUuid(random).replaceAll('-', '');
  // Switches for whoever holds the pool: shutsOut makes asker refuse everybody with 403, and
  // isFull leaves no room for anything new.
  const manners = { shutsOut: false, isFull: false };

  const isHere = ({ state }: Transfer) => state !== 'cancelled' && state !== 'expired';
  const of = (owner: number) => Array.from(transfers.values()).filter(({ bill }) => bill.owner === owner);
  // The full ordered size counts from the first moment, not the bytes that have arrived. With one
  // draft of 1,000,000,000 bytes, 1,147,483,648 are left; a cancelled or expired transfer gives
  // its share back.
  const room = (owner: number) =>
    manners.isFull
      ? 0
      : of(owner)
          .filter(isHere)
          .reduce((left, { size }) => left - size, ROOM);

  // The header has to name a computer that belongs to the signed-in person. That computer then
  // becomes the deviceId of a new order.
  const asker = (call: Call) => {
    const { id } = account.personOf(call);
    if (manners.shutsOut) refuse(403, 'device_revoked');
    const device = call.headers['x-orvo-device-id'] ?? '';
    if (ownerOf(device) !== id) refuse(403, 'device_unknown');
    return { owner: id, device };
  };
  const find = (call: Call): Transfer => {
    const { owner } = asker(call);
    const found = transfers.get(call.params['id'] ?? '');
    if (found === undefined || found.bill.owner !== owner) return refuse(404, 'transfer_not_found');
    // No timer ends a transfer: the state turns when somebody looks for it here after its time, or
    // when expire is called.
    if (isHere(found) && found.expiresAt <= clock.wall()) found.state = 'expired';
    return found;
  };
  const sign = (what: string) => {
    const token = newId();
    signed.set(token, { for: what, until: clock.wall() + SIGNED_MS });
    return token;
  };
  // Three refusals tell the caller what to do: 401 without a token, 403 for one that is unknown or
  // made for something else, 410 for one that was right but is too old and can be signed again.
  const checkSigned = ({ url }: Call, what: string) => {
    const token = url.searchParams.get('token');
    if (token === null) return refuse(401, 'sign_missing');
    const found = signed.get(token);
    if (found?.for !== what) return refuse(403, 'sign_invalid');
    return found.until > clock.wall() ? token : refuse(410, 'sign_expired');
  };

  const received = ({ parts }: Transfer) => parts.reduce((sum, part) => sum + part.length, 0);
  // Bill, bytes, paid reads and the taken mark are removed before the facts go out. The number of
  // parts is rounded up: 2,500,000 bytes make 3, the last of them 402,848 long.
  const record = (transfer: Transfer): HeavyTransfer & Parts => {
    const { bill: _bill, parts: _parts, reads: _reads, isTaken: _taken, ...facts } = transfer;
    return { ...facts, partBytes: PART, partCount: Math.ceil(transfer.size / PART), receivedBytes: received(transfer) };
  };

  const add = (facts: Pick<Transfer, 'deviceId' | 'name' | 'mime' | 'size' | 'sha256'> & Partial<Transfer>, onlyTrial: boolean) => {
    const owner = ownerOf(facts.deviceId) ?? 0;
    // Room comes first, then the purse inside money.open. Either may throw, and the transfer is
    // stored only after both, so a refused order leaves nothing in the map.
    if (facts.size > room(owner)) refuse(409, 'no_space');
    const transfer: Transfer = {
      id: `ht_${newId()}`,
      expiresAt: clock.wall() + DAY,
      bill: money.open(`ho_${newId().slice(0, 12)}`, owner, facts.size, onlyTrial),
      parts: [],
      reads: new Set(),
      state: 'draft',
      historyDownload: false,
      isTaken: false,
      ...facts,
    };
    transfers.set(transfer.id, transfer);
    return transfer;
  };
  /** The same request names the same order, however often it arrives. */
  const order = (onlyTrial: boolean) => (call: Call) => {
    const { owner, device } = asker(call);
    const { size, sha256 } = call.input;
    const requestId = call.text('requestId');
    if (!isWhole(size) || !isSha256(sha256) || requestId === '') return refuse(400, 'invalid_order');
    // A known request answers with its first transfer, even if size or name differ now, and opens
    // no second bill. After a cancelled or expired one the same requestId starts afresh.
    const known = of(owner).find((one) => one.requestId === requestId && isHere(one));
    const facts = { deviceId: device, name: call.text('name'), mime: call.text('mime'), size, sha256, requestId };
    return json({ transfer: record(known ?? add(facts, onlyTrial)) });
  };

  const bytesOf = ({ parts }: Transfer) => joinBytes(parts);
  const offer = (deviceId: string, { bytes, name = '附件', mime }: KeptFile, more: Partial<Transfer>, onlyTrial = false) =>
    add({ deviceId, name, mime, size: bytes.length, sha256: digestOf(bytes), parts: [bytes], state: 'complete', ...more }, onlyTrial);
  /** Everybody takes what was left for them: it costs once. */
  const take = (transfer: Transfer): KeptFile => {
    // collect and the work on a video both come through here and share the mark, so whichever is
    // second gets the bytes without a charge.
    if (!transfer.isTaken) money.charge(transfer.bill, transfer.size);
    transfer.isTaken = true;
    return { bytes: bytesOf(transfer), name: transfer.name, mime: transfer.mime };
  };

  const partOf = (call: Call) => ({ transfer: find(call), index: Number(call.params['part']) });
  const routes: Readonly<Record<string, Handler>> = {
    [`GET ${POOL}/quote`]: (call) => {
      const { owner } = asker(call);
      return json({ ...money.quote(owner, Number(call.text('bytes'))), spaceRemainingBytes: room(owner) });
    },
    [`GET ${POOL}/statement`]: (call) => json(money.statement(asker(call).owner, call.text('before'))),
    [`POST ${POOL}`]: order(false),
    [`POST ${POOL}/continue-experience`]: order(true),
    [`POST ${POOL}/continue-confirmed`]: order(false),
    [`GET ${POOL}`]: (call) => {
      const { owner } = asker(call);
      // Expired transfers stay in the list so that a phone can show them; cancelled ones vanish.
      // The map keeps the order of arrival, and reversing it puts the newest first.
      const own = of(owner).filter(({ deviceId, state }) => deviceId === call.text('deviceId') && state !== 'cancelled');
      return json({ transfers: own.map(record).reverse(), spaceRemainingBytes: room(owner) });
    },
    [`GET ${POOL}/:id`]: (call) => json({ transfer: record(find(call)) }),
    [`DELETE ${POOL}/:id`]: (call) => {
      const transfer = find(call);
      // Only a bill from which nothing was taken becomes refunded; a settled one stays as it is.
      // No purse is touched, because reserving took nothing out of it.
      if (transfer.bill.state === 'reserved') Object.assign(transfer.bill, { state: 'refunded', updatedAt: clock.wall() });
      transfer.state = 'cancelled';
      return json();
    },
    [`POST ${POOL}/:id/parts/:part/sign`]: (call) => {
      const { transfer, index } = partOf(call);
      if (!isHere(transfer)) return refuse(409, 'transfer_ended');
      // Must be the very path of the later PUT, which compares its own pathname with what was
      // signed.
      const path = `${POOL}/${transfer.id}/parts/${index}`;
      return json({ url: `${path}?token=${sign(path)}` });
    },
    [`PUT ${POOL}/:id/parts/:part`]: (call) => {
      // The token stands in for the person here: no account is asked, so the upload works with the
      // signed URL alone.
      checkSigned(call, call.url.pathname);
      const transfer = transfers.get(call.params['id'] ?? '');
      const index = Number(call.params['part']);
      if (transfer === undefined || !isHere(transfer)) return refuse(409, 'transfer_ended');
      // Every part but the last must be full. For 2,500,000 bytes, part 2 must have 402,848; for
      // part 3 the sum is negative, and no body fits.
      if (call.body.length !== Math.min(PART, transfer.size - index * PART)) return refuse(400, 'part_size');
      // The next index appends and an earlier one replaces a part sent again. Skipping ahead would
      // leave a hole in the list.
      if (index > transfer.parts.length) return refuse(409, 'part_order');
      transfer.parts[index] = call.body;
      if (transfer.state === 'draft') transfer.state = 'uploading';
      return json({});
    },
    [`POST ${POOL}/:id/complete`]: (call) => {
      const transfer = find(call);
      // Asking again must end here, or a video would be scheduled for cutting twice.
      if (transfer.state === 'complete') return json({});
      // Finds missing parts as well as wrong bytes. The state is left alone, so parts can be sent
      // again and complete repeated.
      if (digestOf(bytesOf(transfer)) !== transfer.sha256) return refuse(409, 'transfer_incomplete');
      transfer.state = 'complete';
      const { deviceId, mime, id, name } = transfer;
      // Its computer makes something of a video, and leaves that here.
      if (mime.startsWith('video/'))
        clock.schedule(() => {
          // Taking the video charges its bill, as the computer reads it. The result is a transfer
          // of its own, with its own bill, tied to the first by parentId.
          offer(deviceId, { ...take(transfer), name: `成片-${name}` }, { parentId: id });
        }, CUTTING_MS);
      return json({});
    },
    [`POST ${POOL}/:id/read/sign`]: (call) => {
      const transfer = find(call);
      const { offset, length } = call.input;
      if (transfer.state !== 'complete' || !isWhole(offset) || !isWhole(length) || length === 0 || offset + length > transfer.size)
        return refuse(409, 'read_invalid');
      const path = `${POOL}/${transfer.id}/read`;
      // The four pieces are joined by spaces and split again later, so a readId must not contain
      // one: the receipt would not recognise it.
      return json({ url: `${path}?token=${sign(`${path} ${offset} ${length} ${call.text('readId')}`)}`, receiptRequired: true });
    },
    [`GET ${POOL}/:id/read`]: (call): PeerReply => {
      const [, from = '', to = ''] = /^bytes=(\d+)-(\d+)$/.exec(call.headers['range'] ?? '') ?? [];
      const transfer = transfers.get(call.params['id'] ?? '');
      const token = call.url.searchParams.get('token') ?? '';
      const [path, offset, length] = signed.get(token)?.for.split(' ') ?? [];
      // The range must be exactly the signed one. Offset 0 and length 1,000 fit "bytes=0-999" and
      // nothing else; without a usable range header the offset is empty and does not match.
      if (transfer === undefined || path !== call.url.pathname || offset !== from || Number(length) !== Number(to) - Number(from) + 1)
        return refuse(403, 'sign_invalid');
      const { key, nonce } = keyOf(token);
      const cipher = createCipheriv('aes-256-gcm', key, nonce);
      const hidden = cipher.update(bytesOf(transfer).subarray(Number(from), Number(to) + 1));
      // The tag of 16 bytes follows the locked ones, so 1,000 bytes travel as 1,016.
      // content-length counts those, while content-range speaks of the plain file.
      const body = joinBytes([hidden, cipher.final(), cipher.getAuthTag()]);
      const headers = { 'content-range': `bytes ${from}-${to}/${transfer.size}`, 'content-length': String(body.length) };
      return { status: 206, headers, body };
    },
    [`POST ${POOL}/:id/read/receipt`]: (call) => {
      const transfer = find(call);
      // A token for an upload part holds a path without spaces, so it yields no readId and is
      // refused.
      const [, , length, readId] = signed.get(call.text('token'))?.for.split(' ') ?? [];
      if (readId === undefined || readId !== call.text('readId')) return refuse(403, 'sign_invalid');
      // The signed length is charged, once for each readId. A phone that lost the answer can send
      // the receipt again and gets the same key without paying twice.
      if (!transfer.reads.has(readId)) money.charge(transfer.bill, Number(length));
      transfer.reads.add(readId);
      const { key, nonce } = keyOf(call.text('token'));
      // The nonce goes first: 12 bytes, then the 32 of the key. Whoever opens the read has to cut
      // them in this order.
      return json({ key: Buffer.concat([nonce, key]).toString('base64') });
    },
  };

  return {
    routes,
    money,
    manners,
    /** What a phone left for this computer; its owner pays once. */
    collect(deviceId: string, id: string): KeptFile | undefined {
      const transfer = transfers.get(id);
      return transfer?.deviceId === deviceId && transfer.state === 'complete' ? take(transfer) : undefined;
    },
    /** A computer leaves a file of an older session for its owner's phone. */
    lend: (deviceId: string, file: KeptFile, onlyTrial: boolean): string => offer(deviceId, file, { historyDownload: true }, onlyTrial).id,
    expire(): void {
      // Complete transfers end too, while cancelled ones keep their state.
      for (const transfer of transfers.values()) if (isHere(transfer)) transfer.state = 'expired';
    },
    expireSigned(): void {
      // Setting a key that is already in the map adds no entry, so the loop ends. An upload with
      // such a token then gets 410, not 403.
      for (const [token, one] of signed) signed.set(token, { ...one, until: 0 });
    },
  };
}

/** Each read is locked for itself. */
function keyOf(token: string) {
  // Both come from the token alone, so the read and its receipt arrive at the same pair without
  // storing it. Of the 64 bytes of the digest, the first 32 are the key and the next 12 the nonce.
  const bytes = createHash('sha512').update(token).digest();
  return { key: bytes.subarray(0, 32), nonce: bytes.subarray(32, 44) };
}
