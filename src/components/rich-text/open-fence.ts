/** The fence that is open behind a line that begins with one. It closes with as many signs at least, and without words. */
export function openFence(before: string, { fence = '', words = '' }: Readonly<Record<string, string | undefined>>): string {
  if (before !== '') return fence.startsWith(before) && words.trim() === '' ? '' : before;
  // "```code```" on a line of its own is a sentence.
  return fence.startsWith('`') && words.includes('`') ? '' : fence;
}
