// Which addresses of other people may be opened or loaded: https with a public name, and nothing hidden in it.
import { hasNoLogin, readUrl } from '../../../../lib/read-url';
import { exceedsUtf8 } from '../../../../lib/utf8';

const LONGEST = 4096;
const atHome = ['localhost', 'local', 'internal', 'lan', 'home', 'intranet'];

/** The address as it is opened; null when it is refused. */
export function normalizeFriendExternalUrl(value: unknown): string | null {
  if (typeof value !== 'string' || exceedsUtf8(value, LONGEST)) return null;
  // oxlint-disable-next-line no-control-regex
  if (/[\0- \x7f\\]|%(?![\da-f]{2})/i.test(value) || /[\ud800-\udfff]/u.test(value)) return null;
  const [, authority = ''] = /^https:\/\/([^/?#]+)/i.exec(value) ?? [];
  const [, host = ''] = /^([a-z\d.-]+)(?::443)?$/.exec(authority.toLowerCase()) ?? [];
  const labels = host.split('.');
  const last = labels.at(-1) ?? '';
  if (host.length > 253 || labels.length < 2 || !/^[a-z]{2,63}$/.test(last) || atHome.includes(last)) return null;
  if (!labels.every((label) => /^[a-z\d]([a-z\d-]{0,61}[a-z\d])?$/.test(label))) return null;
  const url = readUrl(value);
  const isSame = url?.protocol === 'https:' && url.hostname === host && hasNoLogin(url) && ['', '443'].includes(url.port);
  return isSame ? url.href : null;
}
