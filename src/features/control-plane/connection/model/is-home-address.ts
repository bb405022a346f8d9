// What goes to the computer's own address is not encrypted, so that has to be in a network of the user's. A virtual private one is
// such a network, too: some give addresses of 100.64.0.0/10.
import { readUrl } from '../../../../../lib/read-url';

const NAME = /^(?:localhost|[^.]*[a-z][^.]*|.+\.(?:local|lan|home|internal|home\.arpa))$/;
const VERSION_4 = /^(?:10|127|192\.168|169\.254|172\.(?:1[6-9]|2\d|3[01])|100\.(?:6[4-9]|[7-9]\d|1[01]\d|12[0-7]))\./;
const VERSION_6 = /^\[(?:::1\]|f[cd][\da-f]{2}:|fe[89ab][\da-f]:)/;

export function isHomeAddress(baseUrl: string): boolean {
  const hostname = readUrl(baseUrl)?.hostname ?? '';
  if (hostname.startsWith('[')) return VERSION_6.test(hostname);
  return (/^[\d.]+$/.test(hostname) ? VERSION_4 : NAME).test(hostname);
}
