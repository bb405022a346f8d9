// What the market says of one app's reviews and its source. Strangers have written all of it.
import { fieldsOf, isText, listOf, textOr } from '../../../../lib/json';

export interface Review {
  readonly score: number;
  readonly comment: string;
}

export const readReviews = (reply: unknown): readonly Review[] =>
  listOf(fieldsOf(fieldsOf(reply)['data'])['items']).map((item) => {
    const { score, comment } = fieldsOf(item);
    return { score: Math.min(5, Math.max(0, Math.round(Number(score)) || 0)), comment: textOr(comment, '') };
  });

interface SourceItem {
  readonly name: string;
  readonly path: string;
  readonly directory: boolean;
}

export type Source =
  | { readonly kind: 'directory'; readonly path: string; readonly items: readonly SourceItem[]; readonly hasMore: boolean }
  | { readonly kind: 'file'; readonly path: string; readonly content: string; readonly truncated: boolean };

export function readSource(reply: unknown): Source {
  const { kind, path, content, truncated, items, hasMore } = fieldsOf(reply);
  if (kind === 'file') return { kind, path: textOr(path, ''), content: textOr(content, ''), truncated: truncated === true };
  const entries = listOf(items).flatMap((item) => {
    const { name, path: place, directory } = fieldsOf(item);
    return isText(name) && isText(place) ? [{ name, path: place, directory: directory === true }] : [];
  });
  return { kind: 'directory', path: textOr(path, ''), items: entries, hasMore: hasMore === true };
}

/** The next page of a directory goes below the pages that are shown. */
export const withNextPage = (shown: Source, next: Source): Source =>
  shown.kind === 'directory' && next.kind === 'directory' ? { ...next, items: [...shown.items, ...next.items] } : next;
