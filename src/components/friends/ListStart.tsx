import { ListNote } from './ListNote';
import { mobileFriendText } from './words';

interface ListStartProps {
  readonly items: readonly unknown[];
  readonly isLoading: boolean;
  readonly hasFailed: boolean;
  /** Why. Default: that the last result is shown, if there is one. */
  readonly failure?: string;
  /** What an empty list means. */
  readonly none: string;
}

/** Above the rows: why they may be old, or why there are none. */
export function ListStart({ items, isLoading, hasFailed, failure, none }: ListStartProps) {
  const trouble = failure ?? (items.length === 0 ? mobileFriendText('error') : undefined);
  return (
    <>
      {hasFailed && <ListNote kind="trouble" {...(trouble !== undefined && { text: trouble })} />}
      {items.length === 0 && isLoading && <ListNote kind="waiting" />}
      {items.length === 0 && !isLoading && !hasFailed && <ListNote kind="nothing" text={none} />}
    </>
  );
}
