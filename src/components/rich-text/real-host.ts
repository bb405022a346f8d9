import { readUrl } from '../../../lib/read-url';
import type { Inline } from './parse-markdown';
import { pictureName } from './picture-name';

const wordsOf = (content: readonly Inline[]): string =>
  content
    .map((part) => {
      if (typeof part === 'string') return part;
      if ('text' in part) return part.text;
      return part.kind === 'picture' ? pictureName(part) : wordsOf(part.content);
    })
    .join('');

/** Wherever it stands among the words. A name before an "@" is not where an address leads. */
const WHOLE = /https?:\/\/(?:[^\s/\\?#]*@)?([\p{L}\p{N}.-]+)/iu;
const BARE = /(?:^|[^\w@./-])((?:[\w-]+\.)+(?:com|net|org|cn))(?![\w.-])/i;

/** As a browser reads it, which forgives much. */
function hostOf(address: string): string | undefined {
  const url = readUrl(address);
  return url !== null && /^https?:$/.test(url.protocol) ? url.hostname.replace(/^www\./, '') : undefined;
}

/** Where a link leads whose words name the address of somebody else. */
export function realHost(address: string, content: readonly Inline[]): string | undefined {
  const words = wordsOf(content).normalize('NFKC');
  const named = (WHOLE.exec(words) ?? BARE.exec(words))?.[1];
  const host = hostOf(address);
  return named === undefined || hostOf(`https://${named}`) === host ? undefined : host;
}
