// Which mini apps are kept alive, which of them is in front, and for whom.
//
// The id "link-metrics" stands in the pool for the user's own connection history, which is drawn without a web view.
import { createStore, type StoreApi } from 'zustand/vanilla';
import { trimmedBase } from '../control-plane/core/snapshot-owner';
import type { PageTheme } from '../mini-apps/page-scripts';

const APP_VIEW_POOL_CAP = 3;
export const LINK_METRICS_VIEW = 'link-metrics';

export interface AppViewPool {
  readonly owner: string | undefined;
  /** Rises with every change of owner: what was begun for an older generation is stale. */
  readonly generation: number;
  readonly activeId: string | null;
  /** Rises with every opening. */
  readonly activation: number;
  /** Rises when a view steps aside for one of the app's own screens. */
  readonly nativeNavigationRevision: number;
  /** Most recently opened first. */
  readonly order: readonly string[];
  /** The title of each view in `order`. */
  readonly names: Readonly<Record<string, string>>;
  /** The colours around them. */
  readonly theme: PageTheme;
  readonly dress: (theme: PageTheme) => void;
  readonly bindOwner: (owner: string) => void;
  readonly open: (id: string, name?: string) => void;
  /** Hides the view in front and keeps it alive. */
  readonly close: () => void;
  readonly deactivateForNativeNavigation: () => void;
}

export type AppViews = StoreApi<AppViewPool>;

export const createAppViews = (): AppViews =>
  createStore<AppViewPool>((set, get) => ({
    owner: undefined,
    generation: 0,
    activeId: null,
    activation: 0,
    nativeNavigationRevision: 0,
    order: [],
    names: {},
    theme: { mode: 'dark', vars: {} },
    dress(theme) {
      set({ theme });
    },
    bindOwner(owner) {
      const { owner: previous, generation } = get();
      if (owner === previous) return;
      set(previous === undefined ? { owner } : { owner, generation: generation + 1, activeId: null, order: [], names: {} });
    },
    open(id, name) {
      if (id === '') return;
      const { order: previous, names: known, activation } = get();
      const order = [id, ...previous.filter((other) => other !== id)].slice(0, APP_VIEW_POOL_CAP);
      const titles = new Map(Object.entries(known));
      if (name) titles.set(id, name);
      const names = Object.fromEntries(order.map((pooled) => [pooled, titles.get(pooled) ?? '应用']));
      set({ order, names, activeId: id, activation: activation + 1 });
    },
    close() {
      set({ activeId: null });
    },
    deactivateForNativeNavigation() {
      set({ activeId: null, nativeNavigationRevision: get().nativeNavigationRevision + 1 });
    },
  }));

/** Whom a mini app's views and data belong to. */
export function appViewOwner(state: {
  readonly accountUser: { readonly id: string } | null;
  readonly runtimeConfig: {
    readonly environment: string;
    readonly accountBaseUrl: string;
    readonly serverBaseUrl: string;
    readonly deviceId: string;
  };
}): string {
  const { environment, accountBaseUrl, serverBaseUrl, deviceId } = state.runtimeConfig;
  return JSON.stringify([
    state.accountUser?.id ?? null,
    environment,
    trimmedBase(accountBaseUrl),
    trimmedBase(serverBaseUrl),
    deviceId.trim(),
  ]);
}
