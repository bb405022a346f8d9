// Files on the computer, named by their content: phones read them in pieces and send theirs the same way.
import type { Clock } from '../../lib/clock';
import type { KeptFile } from '../cloud/parcels';
import type { Dialect } from '../dialect/dialect';
import { digestOf } from '../digest';
import type { PeerReply } from '../wire/peer';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';

/**
 * An upload is itself a kept file whose bytes were allocated in full at the start, so it can be
 * staged as it is. received counts how many bytes from the front are filled, without gaps.
 */
interface Upload extends KeptFile {
  received: number;
}

interface AssetsOptions {
  readonly dialect: Dialect;
  readonly clock: Clock;
  readonly makeId: (prefix: string) => string;
  /** What a phone has left for this computer at the cloud server. */
  readonly parcel: (id: string) => KeptFile | undefined;
  /** The same for the paid pool. */
  readonly collect: (transferId: string) => KeptFile | undefined;
}

export interface Assets {
  readonly routes: Readonly<Record<string, Handler>>;
  /** Answers the name of the content. */
  keep(file: KeptFile): string;
  /** Answers under which reference a prompt names it. */
  stage(file: KeptFile): string;
  /** Refuses when there is no such asset. */
  find(id: string): KeptFile;
  /** What a phone sent, by the reference that it was given for it. */
  staged(stagingRef: string): KeptFile | undefined;
  /** The program starts anew: uploads are lost, and what was sent and never used. */
  forgetStaged(): void;
}

/** Whoever holds such an address reads the file with it, also without a ticket. */
export const isOpenAddress = (path: string) => path.startsWith('/agent/asset/open/');

/**
 * Content lives in assets under its digest, staged files under a reference, unfinished uploads
 * under their own id, and open addresses point from a token to an asset id. The helpers below
 * share these four maps, and the routes go through the helpers for most of their work.
 */
export function createAssets({ clock, dialect, makeId, parcel, collect }: AssetsOptions): Assets {
  const assets = new Map<string, KeptFile>();
  const uploads = new Map<string, Upload>();
  const staged = new Map<string, KeptFile>();
  const open = new Map<string, { readonly id: string; readonly until: number }>();

  const refuse = (status: number, code: string): never => {
    throw new Refusal(json({ ok: false, error: { code } }, status));
  };
  const find = (id: string): KeptFile => assets.get(id) ?? refuse(404, 'asset.not_found');
  // The first file with some content stays: the same bytes under another mime type or name answer
  // the same id and change nothing.
  const keep = (file: KeptFile): string => {
    const id = digestOf(file.bytes);
    if (!assets.has(id)) assets.set(id, file);
    return id;
  };
  // A reference such as s5:abc is looked up with parcel('abc'); others must have been staged here.
  const findStaged = (ref: string) => (ref.startsWith('s5:') ? parcel(ref.slice(3)) : staged.get(ref));

  // Named by content, the same bytes get the same reference again; named by a fresh id, each call
  // makes a new one. The dialect chooses which. The name is cut to 24 hex digits, so a reference
  // can't serve as an asset id.
  const stage = (file: KeptFile) => {
    const name = dialect.or('staging', digestOf(file.bytes), () => digestOf(makeId('file')));
    const stagingRef = `staging:${name.slice(0, 24)}`;
    staged.set(stagingRef, file);
    return stagingRef;
  };
  // Finding the file comes first, so a missing asset is refused before a token is made for it.
  const addressOf = (id: string) => {
    const { bytes, mime } = find(id);
    const token = makeId('open');
    open.set(token, { id, until: clock.wall() + 600_000 });
    return { ok: true, url: `/agent/asset/open/${encodeURIComponent(token)}`, size: bytes.length, mime };
  };
  const readOpen = ({ params, headers }: Call): PeerReply => {
    const address = open.get(params['token'] ?? '');
    // An unknown token and an expired one get the same answer. The address is already expired at
    // the very moment of until.
    if (address === undefined || address.until <= clock.wall()) return json({ error: 'address_expired' }, 403);
    const { bytes, mime } = find(address.id);
    const [, from = '0', to = ''] = /^bytes=(\d+)-(\d*)$/.exec(headers['range'] ?? '') ?? [];
    // The last byte of an HTTP range is included, while subarray stops before its end, hence the +
    // 1. For 50 bytes, bytes=10-19 gives end 20 and the header bytes 10-19/50; bytes=10-99 is
    // capped to end 50 and bytes 10-49/50.
    const end = to === '' ? bytes.length : Math.min(bytes.length, Number(to) + 1);
    const range = { 'content-type': mime, 'content-range': `bytes ${from}-${end - 1}/${bytes.length}`, 'accept-ranges': 'bytes' };
    return { status: headers['range'] === undefined ? 200 : 206, headers: range, body: bytes.subarray(Number(from), end) };
  };
  const receive = (id: string, offset: number, bytes: Uint8Array) => {
    const upload = uploads.get(id) ?? refuse(404, 'upload_not_found');
    // A chunk may overlap what is there but leave no gap: with 100 bytes received, offsets 40 and
    // 100 are taken and 101 is refused. The end is checked too, because set throws when the bytes
    // don't fit.
    if (offset > upload.received || offset + bytes.length > upload.bytes.length) refuse(409, 'upload_offset');
    upload.bytes.set(bytes, offset);
    // A chunk sent again must not turn the count back: after 300 bytes, a repeated chunk of 100 at
    // offset 0 leaves it at 300.
    upload.received = Math.max(upload.received, offset + bytes.length);
    return json({ ok: true, received: upload.received });
  };

  const routes: Readonly<Record<string, Handler>> = {
    'POST /agent/asset/url': ({ text }) => json(addressOf(text('assetId'))),
    'GET /agent/asset/open/:token': readOpen,
    'POST /agent/asset/app-context': ({ text }) => {
      // Without an asset the app gets a bare grant and no address.
      if (text('assetId') === '') return json({ ok: true, grant: makeId('grant') });
      const { url, ...facts } = addressOf(text('assetId'));
      const expiresAt = clock.wall() + 600_000;
      const query = new URLSearchParams({ readerApp: text('appId'), readerProof: makeId('proof'), exp: String(expiresAt) });
      return json({ ...facts, url: `${url}?${String(query)}`, expiresAt });
    },
    'POST /agent/asset/app-promote': ({ text }) => {
      // Takes both kinds of reference. The staged file stays where it is, so promoting it again
      // answers the same ref.
      const file = findStaged(text('stagingRef'));
      return json(file === undefined ? { ok: false, error: 'staging_not_found' } : { ok: true, file: { ref: keep(file) } });
    },
    'POST /agent/asset/upload/init': ({ input, text }) => {
      const uploadId = makeId('up');
      uploads.set(uploadId, { bytes: new Uint8Array(Number(input['size'])), mime: text('mime'), name: text('name'), received: 0 });
      return json({ uploadId });
    },
    'POST /agent/asset/upload/chunk': (call) => {
      // A chunk comes in one of two forms: raw bytes with its id and offset in the query, or
      // base64 with both in the body. An uploadId in the query decides.
      const query = call.url.searchParams;
      const raw = query.get('uploadId');
      // The bytes themselves are never read as text.
      if (raw !== null) return receive(raw, Number(query.get('offset')), call.body);
      return receive(call.text('uploadId'), Number(call.input['offset']), Buffer.from(call.text('chunkBase64'), 'base64'));
    },
    'POST /agent/asset/upload/complete': ({ input, text }) => {
      const upload = uploads.get(text('uploadId')) ?? refuse(404, 'upload_not_found');
      // Checked before the digest is taken, since unfilled parts of the buffer are still zeros and
      // would give the content a wrong name.
      if (upload.received < upload.bytes.length) refuse(409, 'upload_incomplete');
      const digest = digestOf(upload.bytes);
      const stagingRef = stage(upload);
      if (input['promote'] === true) assets.set(digest, upload);
      return json({ stagingRef, ...(input['promote'] === true ? { assetId: digest } : {}) });
    },
    'POST /agent/mobile/heavy-attachment': ({ text }) =>
      json({ stagingRef: stage(collect(text('transferId')) ?? refuse(404, 'transfer_not_found')) }),
    'GET /agent/asset/:id': ({ params: { id = '' }, url }) => {
      // The id may be that of an upload: then the phone learns how much has arrived and can go on
      // from received.
      const upload = uploads.get(id);
      if (upload !== undefined) return json({ size: upload.bytes.length, received: upload.received });
      const { bytes, mime } = find(id);
      const offset = Number(url.searchParams.get('offset') ?? 0);
      const chunk = bytes.subarray(offset, offset + Number(url.searchParams.get('length') ?? 262_144));
      const chunkBase64 = Buffer.from(chunk).toString('base64');
      // The end is reached when this piece touches the size. Of 600,000 bytes read in default
      // pieces, those at 0 and 262,144 answer false, and the one at 524,288 holds the last 75,712
      // and answers true. An offset past the end gives an empty piece and true.
      return json({ offset, size: bytes.length, mime, chunkBase64, eof: offset + chunk.length >= bytes.length });
    },
  };
  return {
    routes,
    keep,
    stage,
    find,
    staged: findStaged,
    // Assets and open addresses outlive this, and so do s5: references, which aren't looked up in
    // these maps.
    forgetStaged() {
      uploads.clear();
      staged.clear();
    },
  };
}
