import { useMemo } from 'react';
import { codedError } from '../../../lib/coded-error';
import type { DisplayReadRequest } from '../../features/control-plane/storage/display/display-read-repository';
import type { Page } from '../../features/control-plane/storage/model/display-payloads';
import { useDisplayRead } from '../page-work/use-display-read';
import { usePages } from '../page-work/use-pages';
import { useOrvoStore } from '../shell/app-core';
import type { FriendList } from './friend-lists';

/** The saved first page at once, a fresh one while `isSeen`, and further ones by a button. */
export function useFriendList<Item, Items extends Page<Item>>(list: FriendList<Item, Items>, key: string, isSeen: boolean) {
  const command = useOrvoStore((state) => state.friendCommand);
  const { domain, limit, isPage, idOf } = list;
  const { operation, params } = list.ask(key);
  const request = useMemo<DisplayReadRequest<Items>>(() => {
    const first = list.ask(key);
    return {
      scope: 'cloud',
      domain,
      key,
      validate: isPage,
      fetch: () => command(first.operation, { ...first.params, limit }),
    };
  }, [list, key, command, domain, isPage, limit]);
  const read = useDisplayRead(request, isSeen);
  const { busy, error, refresh, more } = usePages(read, async (shown) => {
    const next = await command(operation, { ...params, limit, cursor: shown.nextCursor });
    if (!isPage(next)) throw codedError('invalid_response');
    // Who is listed twice keeps the first place and has the later facts.
    const items = new Map([...shown.items, ...next.items].map((item) => [idOf(item), item]));
    return { ...next, items: [...items.values()] };
  });
  const { data } = read;
  return {
    page: data,
    items: data?.items ?? [],
    isLoading: read.loading || busy !== null,
    /** What the user has begun. */
    isRefreshing: busy === 'refresh',
    isGrowing: busy === 'more',
    hasFailed: read.error !== null,
    moreFailed: error,
    hasMore: Boolean(data?.nextCursor),
    again: read.again,
    refresh: () => void refresh(),
    more: () => void more(),
  };
}
