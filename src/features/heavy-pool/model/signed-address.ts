interface SignedAddress {
  readonly url: string;
  readonly token: string;
}

/** The address that was ordered, and no other: bytes go there and come from there without anybody signing in. */
export function signedAddress(answered: unknown, base: string, path: string): SignedAddress | null {
  const url = typeof answered === 'string' ? parsed(answered, base) : null;
  if (url === null) return null;
  const token = url.searchParams.get('token');
  const isOrdered = url.origin === new URL(base).origin && url.pathname === path && url.username === '' && url.password === '';
  return isOrdered && token !== null ? { url: url.href, token } : null;
}

function parsed(text: string, base: string): URL | null {
  try {
    return new URL(text, base);
  } catch {
    return null;
  }
}
