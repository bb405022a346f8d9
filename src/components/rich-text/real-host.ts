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

/** A name before an "@" is not where an address leads. */
const HOST = /^https?:\/\/(?:[^/\\?#]*@)?(?:www\.)?([^/\\?#:]+)/i;
const BARE = /^(?:[\w-]+\.)+(?:com|net|org|cn)(?![\w.-])/i;

const hostOf = (address: string) => HOST.exec(address)?.[1]?.toLowerCase();

/** Where a link leads whose words are the address of somebody else. */
export function realHost(address: string, content: readonly Inline[]): string | undefined {
  const words = wordsOf(content).trim();
  const named = hostOf(BARE.test(words) ? `https://${words}` : words);
  const host = hostOf(address);
  return named === undefined || named === host ? undefined : host;
}
