// Finds code, links and web addresses in a text in one walk from its start: what lies in one of them is not looked at again.

interface SpanRules {
  /** Inline code that is not closed runs to the end of the text; otherwise its backtick is an ordinary character. */
  readonly openCode: boolean;
  /** Tried from behind the "[" and from behind the "](": what a label and a target are made of. */
  readonly label: RegExp;
  readonly target: RegExp;
  /** Web addresses count, too. */
  readonly addresses?: boolean;
}

interface Span {
  readonly kind: 'code' | 'link' | 'address';
  readonly start: number;
  readonly end: number;
  /** Of a link, as it is written. */
  readonly label: string;
  readonly target: string;
}

/** The rules' expressions are sticky. */
export function markdownSpans(text: string, { openCode, label, target, addresses = false }: SpanRules): readonly Span[] {
  const spans: Span[] = [];
  const marks = addresses ? /```|~~~|`|\[|https?:\/\/|mailto:|www\./gi : /```|~~~|`|\[/g;
  const inline = /[^`\n]*`?/y;
  /** Where a label ended that leads to no link: from every "[" within it one comes to the same end. */
  let deadUntil = 0;

  const matchAt = (pattern: RegExp, from: number) => {
    pattern.lastIndex = from;
    return pattern.exec(text)?.[0];
  };
  const add = (kind: Span['kind'], start: number, end: number, written = '', to = '') => {
    spans.push({ kind, start, end, label: written, target: to });
    marks.lastIndex = end;
  };

  for (let mark = marks.exec(text); mark !== null; mark = marks.exec(text)) {
    const [sign] = mark;
    const start = mark.index;
    const behind = marks.lastIndex;
    if (sign === '```' || sign === '~~~') {
      const close = text.indexOf(sign, behind);
      add('code', start, close < 0 ? text.length : close + sign.length);
    } else if (sign === '`') {
      const code = matchAt(inline, behind) ?? '';
      const end = behind + code.length;
      if (code.endsWith('`') || (openCode && end === text.length)) add('code', start, end);
    } else if (sign === '[') {
      if (start < deadUntil) continue;
      const written = matchAt(label, behind);
      const middle = behind + (written?.length ?? 0);
      const to = written !== undefined && text.startsWith('](', middle) ? matchAt(target, middle + 2) : undefined;
      if (to === undefined) deadUntil = middle;
      else add('link', start, middle + 2 + to.length, written, to.endsWith(')') ? to.slice(0, -1) : to);
    } else {
      const address = matchAt(/\S+/y, behind);
      if (address !== undefined) add('address', start, behind + address.length);
    }
  }
  return spans;
}
