// One request to a site, and what comes of it. Whatever is odd about a request is refused before anybody is asked for a file.
import type { ReadSite, Served } from './port';

export interface SiteRequest {
  readonly method: string;
  /** As it was asked for: path and question. */
  readonly target: string;
  readonly range: string | undefined;
}

export interface SiteAnswer {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  /** Which part of the file follows; nothing without one. */
  readonly body?: { readonly file: Served; readonly from: number; readonly length: number };
}

const always = {
  'cache-control': 'no-store',
  'cross-origin-resource-policy': 'same-origin',
  'referrer-policy': 'no-referrer',
  // A page gets at these by way of the app alone, which asks its user.
  'permissions-policy': 'camera=(), microphone=(), geolocation=(), display-capture=()',
};

const refusal = (status: number): SiteAnswer => ({ status, headers: { ...always, 'content-length': '0' } });

function pathOf(target: string): string | null {
  try {
    return decodeURIComponent(target.split(/[?#]/, 1)[0] ?? '');
  } catch {
    return null;
  }
}

/** First and last byte of a part; null when there is no such part. */
function partOf(range: string, size: number): readonly [number, number] | null {
  const [, first = '', last = ''] = /^bytes=(\d*)-(\d*)$/.exec(range.trim()) ?? [];
  if (first === '' && last === '') return null;
  const from = first === '' ? Math.max(0, size - Number(last)) : Number(first);
  const to = first === '' || last === '' ? size - 1 : Math.min(size - 1, Number(last));
  return from > to ? null : [from, to];
}

export async function answerSite(read: ReadSite, { method, target, range }: SiteRequest): Promise<SiteAnswer> {
  if (method !== 'GET' && method !== 'HEAD') return refusal(405);
  const path = pathOf(target);
  if (path === null || !path.startsWith('/')) return refusal(400);
  const file = await read(path);
  if (file === null) return refusal(404);
  const part = range === undefined ? ([0, file.size - 1] as const) : partOf(range, file.size);
  if (part === null) return { ...refusal(416), headers: { ...refusal(416).headers, 'content-range': `bytes */${file.size}` } };
  const [from, to] = part;
  const length = to - from + 1;
  return {
    status: range === undefined ? 200 : 206,
    headers: {
      ...always,
      ...(file.mime === undefined ? {} : { 'content-type': file.mime, 'x-content-type-options': 'nosniff' }),
      ...(range === undefined ? {} : { 'content-range': `bytes ${from}-${to}/${file.size}` }),
      'accept-ranges': 'bytes',
      'content-length': String(length),
    },
    ...(method === 'GET' && length > 0 ? { body: { file, from, length } } : {}),
  };
}

const PIECE = 262_144;

/** The part in pieces: a video is never held whole. */
export async function* piecesOf({ file, from, length }: NonNullable<SiteAnswer['body']>): AsyncGenerator<Uint8Array> {
  for (let done = 0; done < length;) {
    const bytes = await file.bytes(from + done, Math.min(PIECE, length - done));
    if (bytes.length === 0) throw new Error('site_file_too_short');
    yield bytes;
    done += bytes.length;
  }
}
