import type { MarkdownIt } from 'markdown-it';

/** Between two prices there is no formula, though one dollar sign follows the other. */
const INLINE = /\$(?:\$[^]+?\$\$|[^\s$](?:[^$\n]*[^\s$])?\$(?!\d))/y;

/** A formula between dollar signs is kept whole: its stars and underlines mean no emphasis. */
export function keepFormulas(parser: MarkdownIt): void {
  parser.inline.ruler.before('escape', 'formula', (state, silent) => {
    if (state.src[state.pos] !== '$') return false;
    INLINE.lastIndex = state.pos;
    const source = INLINE.exec(state.src)?.[0];
    if (source === undefined || state.pos + source.length > state.posMax) return false;
    if (!silent) state.push('formula', '', 0).content = source;
    state.pos += source.length;
    return true;
  });
  // One that fills lines of its own may hold what elsewhere begins a list or underlines a heading. A blank line ends it at the latest.
  parser.block.ruler.before(
    'fence',
    'formula',
    (state, from, to, silent) => {
      const line = (at: number) => state.getLines(at, at + 1, state.blkIndent, false).trim();
      if (line(from) !== '$$') return false;
      if (silent) return true;
      let last = from;
      while (last + 1 < to && line(last + 1) !== '') if (line(++last).endsWith('$$')) break;
      state.line = last + 1;
      const map: [number, number] = [from, state.line];
      state.push('paragraph_open', 'p', 1).map = map;
      const source = state.push('inline', '', 0);
      Object.assign(source, { map, content: state.getLines(from, state.line, state.blkIndent, false).trim(), children: [] });
      state.push('paragraph_close', 'p', -1);
      return true;
    },
    { alt: ['paragraph', 'reference', 'blockquote'] },
  );
}
