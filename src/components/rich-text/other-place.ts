// On a phone nobody can look where a link leads before it opens: its words are all that one knows of it.
import { readUrl } from '../../../lib/read-url';
import { withoutUnseen } from '../../../lib/show-unseen';
import { parseAppDeepLink } from '../../../shared/app-links/app-deep-link';

/** Wherever it stands among the words. A name before an "@" is not where an address leads. */
const WHOLE = /\/\/(?:[^\s/\\?#]*@)?([\p{L}\p{N}.-]+)/giu;
const BARE =
  /(?<![\p{L}\p{N}_-])((?:[\p{L}\p{N}_-]{1,63}\.){1,9}(?:[a-z\u0370-\u04ff]{2,63}|xn--[a-z\d-]+|中国|中國|公司|网络|网址))(?![a-z\d]|[.-][a-z\d])(\/?)/giu;
/** Countries have some of these endings, too; but those who write of programs mean files. */
const FILE =
  /\.(?:md|py|sh|rs|pl|zip|[cm]?[jt]sx?|json|txt|html?|css|svg|png|jpe?g|gif|pdf|csv|docx?|xlsx?|pptx?|ya?ml|toml|xml|lock|log|java|kt|go|rb|php|swift|cpp|sql|vue|apk|exe)$/i;
const NUMBER = /\d[\d ()-]{2,}\d/;
const BETWEEN_MAILBOXES = /[\s?&=,;:/]+/;

const sitesIn = (words: string): string[] => {
  const bare = Array.from(words.matchAll(BARE)).filter(([, name = '', slash]) => slash !== '' || !FILE.test(name));
  return [...words.matchAll(WHOLE), ...bare].map(([, name = '']) => name.toLowerCase().replace(/^www\./, ''));
};

/** A sentence may run into a name without a blank, where it is Chinese. */
const isSite = (named: string, host: string) =>
  readUrl(`https://${named}`)?.hostname === host || (named.endsWith(host) && /[^\w.-]$/.test(named.slice(0, -host.length)));

function decoded(address: string): string {
  try {
    return decodeURIComponent(address);
  } catch {
    return address;
  }
}

/** Where a link leads, as people would name it, if its words name somebody else: a site, a mailbox or a number to call. */
export function otherPlace(address: string, text: string): string | undefined {
  const words = withoutUnseen(text.normalize('NFKC'))
    .replace(/(?<=[a-z\d])。(?=[a-z\d])/gi, '.')
    .toLowerCase();
  const sites = sitesIn(words);
  // As a browser reads it, which forgives much.
  const url = readUrl(address);
  if (url !== null && /^https?:$/.test(url.protocol)) {
    const host = url.hostname.replace(/^www\./, '');
    return sites.every((site) => isSite(site, host)) ? undefined : host;
  }
  if (sites.length === 0 && !NUMBER.test(words)) return undefined;
  const app = parseAppDeepLink(address)?.appId;
  const goal = decoded(address.replace(/^[a-z]+:/i, '')).toLowerCase();
  const mailboxes = goal.split(BETWEEN_MAILBOXES).filter((part) => part.includes('@'));
  const places = app !== undefined ? [app] : mailboxes.length > 0 ? mailboxes : [goal];
  const said = words.replace(/(?<=\d)[ ()-]+(?=\d)/g, '');
  return places.every((place) => said.includes(place.replace(/[ ()-]+/g, ''))) ? undefined : places.join(', ');
}
