// Going back once: a double tap, a late gesture or a page that is no longer in front never leaves two pages or the wrong one.

interface NavigationState {
  readonly index?: number | undefined;
  readonly routes: readonly NavigationRoute[];
}

interface NavigationRoute {
  readonly key?: string | undefined;
  readonly params?: object | undefined;
  readonly state?: NavigationState | undefined;
}

/** What going back needs of the router's container. */
export interface BackNavigation {
  isFocused(): boolean;
  getState(): NavigationState | undefined;
  getRootState(): NavigationState | undefined;
  canGoBack(): boolean;
  goBack(): void;
}

/** The second tap of a double tap falls on the back button of the page beneath. */
const DOUBLE_TAP_MS = 350;

/** The state from which somebody last went back, and when: a second one does not start from there. */
const lastBacks = new WeakMap<BackNavigation, { readonly base: NavigationState; readonly tree: string; readonly at: number }>();

interface SafeBackOptions {
  readonly getNavigation: () => BackNavigation | null;
  /** Whether the caller may still act. */
  readonly isCurrent: () => boolean;
  /** False where the router knows the way itself. */
  readonly goBeyondLoad: () => boolean;
  /** Puts the home page in place of everything. */
  readonly replaceHome: () => void;
  /** Milliseconds by a clock that never goes back. */
  readonly now: () => number;
}

/** An action that goes back at most once. */
export function createSafeBack({ getNavigation, isCurrent, goBeyondLoad, replaceHome, now }: SafeBackOptions): () => void {
  let fired = false;
  return () => {
    if (fired || !isCurrent()) return;
    const navigation = getNavigation();
    if (navigation === null || !navigation.isFocused()) return;
    const base = navigation.getState();
    const root = navigation.getRootState() ?? base;
    const tree = serialize(root);
    if (base === undefined || tree === null) return;
    const last = lastBacks.get(navigation);
    const at = now();
    if (last !== undefined && (at - last.at < DOUBLE_TAP_MS || (last.base === base && last.tree === tree))) return;
    fired = true;
    lastBacks.set(navigation, { base, tree, at });
    if (goBeyondLoad()) return;
    if (navigation.canGoBack()) navigation.goBack();
    else replaceHome();
  };
}

/** Which page is in front, with which parameters; null when that cannot be told. */
export function liveBackOwner(navigation: Pick<BackNavigation, 'getState' | 'getRootState'>): string | null {
  const chain: unknown[] = [];
  const seen = new Set<NavigationState>();
  for (let state = navigation.getRootState() ?? navigation.getState(); state !== undefined;) {
    const route = state.routes[state.index ?? 0];
    if (seen.has(state) || !route?.key) return null;
    seen.add(state);
    chain.push([route.key, route.params]);
    state = route.state;
  }
  return chain.length === 0 ? null : serialize(chain);
}

function serialize(value: object | undefined): string | null {
  try {
    return value === undefined ? null : JSON.stringify(value);
  } catch {
    return null;
  }
}
