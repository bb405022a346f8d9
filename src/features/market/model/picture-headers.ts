// Icons of the market lie anywhere. Only our own servers hear who asks.
import { hasNoLogin, readUrl } from '../../../../lib/read-url';
import type { RuntimeConfig } from '../../control-plane/core/runtime-config';

type Servers = Pick<RuntimeConfig, 'accountBaseUrl' | 'serverBaseUrl'>;

const originOf = (address: string): string | null => {
  const url = readUrl(address);
  return url !== null && /^https?:$/.test(url.protocol) && hasNoLogin(url) ? url.origin : null;
};

/** What a request for this picture carries; null for an address that is none. */
export function pictureHeaders(
  address: string,
  { accountBaseUrl, serverBaseUrl }: Servers,
  accountToken: string | null,
): Readonly<Record<string, string>> | null {
  const origin = originOf(address);
  if (origin === null) return null;
  const isOurs = origin === originOf(accountBaseUrl) || origin === originOf(serverBaseUrl);
  return isOurs && accountToken ? { Authorization: `Bearer ${accountToken}` } : {};
}
