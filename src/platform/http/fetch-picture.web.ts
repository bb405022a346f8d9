/** Whoever waits longer for a picture has gone on without it. */
const MOST_MS = 60_000;
const MOST_BYTES = 8 * 1024 * 1024;

/**
 * The file that an `<img>` with this address would draw, to be looked at before it is drawn; null when it is too large for a picture that
 * stands beside a name. Fails for hosts that do not let other sites' pages read their files. As with an `<img>` the browser may cache it,
 * unless it was asked for with an authorization.
 */
export async function fetchPicture(address: string, authorization: string | undefined): Promise<Blob | null> {
  const { ok, headers, body } = await fetch(address, {
    credentials: 'omit',
    referrerPolicy: 'no-referrer',
    signal: AbortSignal.timeout(MOST_MS),
    ...(authorization !== undefined && { headers: { authorization }, redirect: 'error', cache: 'no-store' }),
  });
  if (!ok || body === null) throw new TypeError('picture_refused');
  const pieces: Uint8Array<ArrayBuffer>[] = [];
  let length = 0;
  for (const reader = body.getReader(); ;) {
    const { done, value } = await reader.read();
    if (done) return new Blob(pieces, { type: headers.get('content-type') ?? '' });
    pieces.push(value);
    length += value.length;
    if (length <= MOST_BYTES) continue;
    reader.cancel().catch(() => undefined);
    return null;
  }
}
