import type { Inline } from './parse-markdown';
import { pictureName } from './picture-name';

/** What can be read of it. */
export const wordsOf = (content: readonly Inline[]): string =>
  content
    .map((part) => {
      if (typeof part === 'string') return part;
      if ('text' in part) return part.text;
      return part.kind === 'picture' ? pictureName(part) : wordsOf(part.content);
    })
    .join('');
