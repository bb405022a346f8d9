import { hasNoLogin, readUrl } from '../../../../lib/read-url';

interface SignedAddress {
  readonly url: string;
  readonly token: string;
}

/** The address that was ordered, and no other: bytes go there and come from there without anybody signing in. */
export function signedAddress(answered: unknown, base: string, path: string): SignedAddress | null {
  const url = typeof answered === 'string' ? readUrl(answered, base) : null;
  if (url === null) return null;
  const token = url.searchParams.get('token');
  const isOrdered = url.origin === new URL(base).origin && url.pathname === path && hasNoLogin(url);
  return isOrdered && token !== null ? { url: url.href, token } : null;
}
