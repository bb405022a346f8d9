// Addresses as the configuration keeps them: an origin, or the empty text.

/** The origin of an address that a person or a service wrote. Throws when it is no address. */
export function normalizeBaseUrl(text: string): string {
  const trimmed = text.trim();
  if (trimmed === '') return '';
  const { protocol, host } = new URL(/^https?:\/\//i.test(trimmed) ? trimmed : `http://${trimmed}`);
  return `${protocol}//${host}`;
}

/** The same of an address that nobody has checked: what is none counts as not known. */
export function originOrNothing(text: string): string {
  try {
    return normalizeBaseUrl(text);
  } catch {
    return '';
  }
}

/** Whether nobody on the way to an origin can read what is sent there. */
export const isSealedOrigin = (origin: string): boolean =>
  /^(https:\/\/|http:\/\/(([\w-]+\.)*localhost|127\.0\.0\.1|\[::1\])(:\d+)?$)/.test(origin);
