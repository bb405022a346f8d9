// Where a swipe from the side goes back. Only iOS has such swipes: Android's system has its own.
import { pushedRoutes, tabPaths } from '../routes';

interface TabsBackContext {
  readonly platform: string;
  readonly pathname: string;
  /** The tabs themselves are in front. */
  readonly focused: boolean;
  /** A mini app covers the pages. */
  readonly appActive: boolean;
}

export const tabsEdgeBackEnabled = ({ platform, pathname, focused, appActive }: TabsBackContext): boolean =>
  platform === 'ios' && focused && !appActive && tabPaths.includes(pathname);

interface PushedBackContext {
  readonly platform: string;
  /** The router and the app are up. */
  readonly ready: boolean;
  readonly appActive: boolean;
  readonly route: { readonly key?: string; readonly name?: string; readonly params?: object | undefined } | undefined;
}

/** Names the pushed page that a swipe would leave; null where none may. */
export function rootBackGestureOwner({ platform, ready, appActive, route }: PushedBackContext): string | null {
  if (platform !== 'ios' || !ready || appActive || !route?.key || !pushedRoutes.includes(route.name ?? '')) return null;
  try {
    return JSON.stringify([route.key, route.name, route.params]);
  } catch {
    return null;
  }
}
