// The one door from the interface to the core. Components read the state with `useOrvoStore` and find the actions in it.
import { createContext, useContext, type ReactNode } from 'react';
import { useStore } from 'zustand';
import type { AppViewPool } from '../../features/app-shell/app-view-pool';
import type { AppCore } from '../../features/control-plane/runtime/app-core';
import type { RuntimeState } from '../../features/control-plane/runtime/published-state';

const Context = createContext<AppCore | null>(null);

export function AppCoreProvider({ core, children }: { readonly core: AppCore; readonly children: ReactNode }) {
  return <Context value={core}>{children}</Context>;
}

/** For what a drawing does not need: the state of the moment, the documents that pages read, those who watch the app at work. */
export function useCore(): AppCore {
  const core = useContext(Context);
  if (core === null) throw new Error('app_core_missing');
  return core;
}

/** The same for the mini apps that are open. */
export const useAppViewPool = <Part,>(select: (pool: AppViewPool) => Part): Part => useStore(useCore().appViews, select);

/** Answers the selected part, and draws the component anew when that part is another one. */
export const useOrvoStore = <Part,>(select: (state: RuntimeState) => Part): Part => useStore(useCore().store, select);
