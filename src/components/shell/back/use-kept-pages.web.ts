// Of the page on which the browser has loaded the app, and of those from before, the router knows the address only. Whoever went back there
// would have everything built anew: what stands on other pages would be gone, and so would the mini apps that run, with all that is
// written in them. Whatever stands already stays.
import { useNavigationContainerRef } from 'expo-router';
import { useEffect } from 'react';
import { present } from '../../../../lib/json';
import { sameFact } from '../../../../lib/same-fact';

interface Pages {
  readonly routes: readonly PageRoute[];
}
interface PageRoute {
  readonly name: string;
  readonly key?: string;
  readonly params?: object;
  readonly state?: Pages;
}

/** A page about something is the same only where it is about the same. */
const isSame = (one: PageRoute, other: PageRoute) =>
  one.name === other.name && (!one.name.includes('[') || sameFact(one.params, other.params));

function kept(next: Pages, now: Pages | undefined): Pages {
  const routes = next.routes.map((route) => {
    const same = now?.routes.find((one) => isSame(one, route));
    if (same === undefined) return route;
    return { ...present({ key: same.key }), ...route, ...(route.state !== undefined && { state: kept(route.state, same.state) }) };
  });
  return { ...next, routes };
}

/** Answers how to give that up. */
function keepPages({ current }: ReturnType<typeof useNavigationContainerRef>) {
  if (current === null) return undefined;
  const { resetRoot, getRootState } = current;
  current.resetRoot = (state) => {
    resetRoot(state && (kept(state as Pages, getRootState() as Pages) as typeof state));
  };
  return () => {
    current.resetRoot = resetRoot;
  };
}

export function useKeptPages(): void {
  const container = useNavigationContainerRef();
  useEffect(() => keepPages(container), [container]);
}
