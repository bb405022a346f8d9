import type { MarkdownIt } from 'markdown-it';

const SCHEME = /(?:^|[^a-z\d])(https?)$/i;
/** Ends at whatever writes a Chinese sentence or marks up the text. */
const REST = /:\/\/[^\s<>"`|\\\u2014\u2018-\u201d\u2026\u3000-\u303f\uff01-\uff0f\uff1a-\uff20\uff3b-\uff40\uff5b-\uff65]+/y;

/** An address in the text is a link, without the signs of the sentence around it. "README.md" is a file, not an address. */
export function findAddresses(parser: MarkdownIt): void {
  parser.inline.ruler.at('linkify', (state, silent) => {
    if (silent || state.src[state.pos] !== ':' || state.linkLevel > 0) return false;
    const scheme = SCHEME.exec(state.pending)?.[1];
    REST.lastIndex = state.pos;
    const found = scheme === undefined ? undefined : REST.exec(state.src)?.[0].slice(0, state.posMax - state.pos);
    const rest = found === undefined ? '' : withoutSentence(found);
    if (scheme === undefined || rest.length <= '://'.length) return false;
    state.pending = state.pending.slice(0, -scheme.length);
    state.push('link_open', 'a', 1).attrSet('href', scheme + rest);
    state.push('text', '', 0).content = scheme + rest;
    state.push('link_close', 'a', -1);
    state.pos += rest.length;
    return true;
  });
}

/** "(see https://a.b/c_(d).)" keeps the brackets that it has opened itself. */
function withoutSentence(address: string): string {
  let open = 0;
  let end = 0;
  for (; end < address.length && open >= 0; end++) {
    if ('(['.includes(address.charAt(end))) open++;
    if (')]'.includes(address.charAt(end))) open--;
  }
  if (open < 0) end--;
  while (end > 0 && ".,;:!?'*_~".includes(address.charAt(end - 1))) end--;
  return address.slice(0, end);
}
