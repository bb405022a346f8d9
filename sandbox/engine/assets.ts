// Files on the computer, named by their content: phones read them in pieces and send theirs the same way.
import type { Clock } from '../../lib/clock';
import { sha256Hex } from '../../lib/sha256';
import type { PeerReply } from '../wire/peer';
import { json, Refusal } from '../wire/reply';
import type { Call, Handler } from '../wire/routes';

interface Asset {
  readonly bytes: Uint8Array;
  readonly mime: string;
}

interface Upload {
  readonly bytes: Uint8Array;
  readonly mime: string;
  received: number;
}

interface AssetsOptions {
  readonly clock: Clock;
  readonly makeId: (prefix: string) => string;
}

export interface Assets {
  readonly routes: Readonly<Record<string, Handler>>;
  /** Answers the name of the content. */
  keep(asset: Asset): string;
  /** Refuses when there is no such asset. */
  find(id: string): Asset;
  /** What a phone sent and nobody has taken yet. */
  staged(stagingRef: string): Asset | undefined;
}

/** Whoever holds such an address reads the file with it, also without a ticket. */
export const isOpenAddress = (path: string) => path.startsWith('/agent/asset/open/');

export function createAssets({ clock, makeId }: AssetsOptions): Assets {
  const assets = new Map<string, Asset>();
  const uploads = new Map<string, Upload>();
  const staged = new Map<string, Asset>();
  const open = new Map<string, { readonly id: string; readonly until: number }>();

  const refuse = (status: number, code: string): never => {
    throw new Refusal(json({ ok: false, error: code }, status));
  };
  const find = (id: string): Asset => assets.get(id) ?? refuse(404, 'asset_not_found');
  const keep = (asset: Asset): string => {
    const id = sha256Hex(asset.bytes);
    assets.set(id, asset);
    return id;
  };

  const addressOf = (id: string) => {
    const { bytes, mime } = find(id);
    const token = makeId('open');
    open.set(token, { id, until: clock.wall() + 600_000 });
    return { ok: true, url: `/agent/asset/open/${token}`, size: bytes.length, mime };
  };
  const readOpen = ({ params, headers }: Call): PeerReply => {
    const address = open.get(params['token'] ?? '');
    if (address === undefined || address.until <= clock.wall()) return json({ error: 'address_expired' }, 403);
    const { bytes, mime } = find(address.id);
    const [, from = '0', to = ''] = /^bytes=(\d+)-(\d*)$/.exec(headers['range'] ?? '') ?? [];
    const end = to === '' ? bytes.length : Math.min(bytes.length, Number(to) + 1);
    const range = { 'content-type': mime, 'content-range': `bytes ${from}-${end - 1}/${bytes.length}`, 'accept-ranges': 'bytes' };
    return { status: headers['range'] === undefined ? 200 : 206, headers: range, body: bytes.subarray(Number(from), end) };
  };
  const receive = (id: string, offset: number, bytes: Uint8Array) => {
    const upload = uploads.get(id) ?? refuse(404, 'upload_not_found');
    if (offset > upload.received || offset + bytes.length > upload.bytes.length) refuse(409, 'upload_offset');
    upload.bytes.set(bytes, offset);
    upload.received = Math.max(upload.received, offset + bytes.length);
    return json({ ok: true, received: upload.received });
  };

  const routes: Readonly<Record<string, Handler>> = {
    'POST /agent/asset/url': ({ text }) => json(addressOf(text('assetId'))),
    'GET /agent/asset/open/:token': readOpen,
    'POST /agent/asset/app-context': ({ text }) => {
      if (text('assetId') === '') return json({ ok: true, grant: makeId('grant') });
      const { url, ...facts } = addressOf(text('assetId'));
      const query = new URLSearchParams({ readerApp: text('appId'), readerProof: makeId('proof'), exp: String(clock.wall() + 600_000) });
      return json({ ...facts, url: `${url}?${String(query)}` });
    },
    'POST /agent/asset/app-promote': ({ text }) => {
      const asset = staged.get(text('stagingRef')) ?? refuse(404, 'staging_not_found');
      return json({ ok: true, assetId: keep(asset) });
    },
    'POST /agent/asset/upload/init': ({ input, text }) => {
      const uploadId = makeId('up');
      uploads.set(uploadId, { bytes: new Uint8Array(Number(input['size'])), mime: text('mime'), received: 0 });
      return json({ uploadId });
    },
    'POST /agent/asset/upload/chunk': ({ url, body, input, text }) => {
      const raw = url.searchParams.get('uploadId');
      return raw === null
        ? receive(text('uploadId'), Number(input['offset']), Buffer.from(text('chunkBase64'), 'base64'))
        : receive(raw, Number(url.searchParams.get('offset')), body);
    },
    'POST /agent/asset/upload/complete': ({ input, text }) => {
      const upload = uploads.get(text('uploadId')) ?? refuse(404, 'upload_not_found');
      if (upload.received < upload.bytes.length) refuse(409, 'upload_incomplete');
      const stagingRef = `staging:${sha256Hex(upload.bytes).slice(0, 24)}`;
      staged.set(stagingRef, upload);
      return json({ stagingRef, ...(input['promote'] === true ? { assetId: keep(upload) } : {}) });
    },
    'GET /agent/asset/:id': ({ params: { id = '' }, url }) => {
      const upload = uploads.get(id);
      if (upload !== undefined) return json({ size: upload.bytes.length, received: upload.received });
      const { bytes, mime } = find(id);
      const offset = Number(url.searchParams.get('offset') ?? 0);
      const chunk = bytes.subarray(offset, offset + Number(url.searchParams.get('length') ?? 262_144));
      const chunkBase64 = Buffer.from(chunk).toString('base64');
      return json({ offset, size: bytes.length, mime, chunkBase64, eof: offset + chunk.length >= bytes.length });
    },
  };
  return { routes, keep, find, staged: (stagingRef) => staged.get(stagingRef) };
}
