import { useEffect, useState } from 'react';
import { isInReach } from '../../features/control-plane/connection/model/how-connected';
import { clock } from '../../platform/clock';
import { useOrvoStore } from '../shell/app-core';

/** How many pages of the list are read at a time. */
const PAGES = 4;

/**
 * Looks through older sessions as well, until there is enough to show or there are no more. Answers whether it goes on: not after a
 * step that has brought nothing, until the user asks for more or for something else.
 */
export function useFurtherSearch(query: string, hasEnough: boolean): boolean {
  const count = useOrvoStore((state) => state.conversations.length);
  const hasMore = useOrvoStore((state) => state.hasMoreConversations);
  const isLoading = useOrvoStore((state) => state.loadingMoreConversations);
  const isOnline = useOrvoStore(isInReach);
  const loadMore = useOrvoStore((state) => state.loadMoreConversations);
  const [last, setLast] = useState({ query: '', from: 0, isOver: true });
  const isWanted = query !== '' && hasMore && isOnline && !hasEnough;
  const isAsked = last.query === query && last.from === count;
  const begins = isWanted && !isLoading && !isAsked;
  useEffect(() => {
    if (!begins) return undefined;
    return clock.schedule(() => {
      const step = { query, from: count };
      setLast({ ...step, isOver: false });
      void loadMore(PAGES).then(() => {
        setLast({ ...step, isOver: true });
      });
    }, 0);
  }, [begins, query, count, loadMore]);
  return isWanted && !(isAsked && last.isOver);
}
