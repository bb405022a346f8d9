/** Whether a path is meant by a text that it contains, or a pattern. Names in it may be written as they are, or as addresses have them. */
export function pathFits(path: string, wanted: string | RegExp): boolean {
  const fits = (written: string) => (typeof wanted === 'string' ? written.includes(wanted) : wanted.test(written));
  return fits(path) || (path.includes('%') && fits(asWritten(path)));
}

function asWritten(path: string): string {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
