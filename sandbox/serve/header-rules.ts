// What a host of the app must say with each file: `_headers` in its folder.
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';

type HeaderRules = (path: string) => Readonly<Record<string, string>>;

interface Rule {
  readonly path: RegExp;
  /** Null takes a header away that an earlier rule has set. */
  readonly headers: Record<string, string | null>;
}

const patternOf = (line: string) =>
  new RegExp(
    `^${line
      .trim()
      .replace(/[.+?^${}()|[\]\\]/g, '\\$&')
      .replace(/\*/g, '.*')}$`,
  );

/** Paths stand at the start of a line, "*" for any rest; what is indented below them are their headers, "! Name" takes one away. */
function read(text: string): HeaderRules {
  const rules: Rule[] = [];
  for (const line of text.split('\n')) {
    const [, gone, name, value = null] = /^\s+(?:!\s*([\w-]+)|([\w-]+):\s*(.+?))\s*$/.exec(line) ?? [];
    const header = (gone ?? name)?.toLowerCase();
    const rule = rules.at(-1);
    if (header !== undefined && rule !== undefined) rule.headers[header] = value;
    else if (line.startsWith('/')) rules.push({ path: patternOf(line), headers: {} });
  }
  return (path) => {
    const all = Object.assign({}, ...rules.filter((rule) => rule.path.test(path)).map(({ headers }) => headers)) as Rule['headers'];
    return Object.fromEntries(Object.entries(all).filter((entry): entry is [string, string] => entry[1] !== null));
  };
}

export const readHeaderRules = (folder: string): Promise<HeaderRules> =>
  readFile(join(folder, '_headers'), 'utf8').then(read, () => read(''));
