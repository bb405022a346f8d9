// Binds the notices below it to the account, the computer and the page in front.
import { createContext, useContext, useLayoutEffect, useMemo, useState, useSyncExternalStore, type ReactNode } from 'react';
import type { OrvoStore } from '../../features/control-plane/runtime/published-state';
import { useCore } from '../shell/app-core';
import { chatStatusOwner } from './chat-status-owner';
import { createChatStatusRegistry, type ChatStatusRegistry } from './chat-status-registry';

interface ChatStatusContext {
  readonly registry: ChatStatusRegistry;
  readonly epoch: number;
  readonly store: OrvoStore;
}

const Context = createContext<ChatStatusContext | null>(null);

interface ChatStatusProviderProps {
  /** The path of the page in front. */
  readonly route: string;
  readonly children: ReactNode;
}

export function ChatStatusProvider({ route, children }: ChatStatusProviderProps) {
  const { store } = useCore();
  const [registry] = useState(createChatStatusRegistry);
  const owner = useSyncExternalStore(store.subscribe, () => chatStatusOwner(store.getState()));
  // While drawing, so that what is drawn below already belongs to the new page; the hosts are told before it is seen.
  registry.bind(owner, route, false);
  const epoch = useSyncExternalStore(registry.subscribe, registry.epoch);
  useLayoutEffect(() => {
    registry.notify();
  }, [registry, owner, route]);
  // Another account makes every notice stale at once, before anything is drawn again.
  useLayoutEffect(
    () =>
      store.subscribe((state, previous) => {
        const next = chatStatusOwner(state);
        if (next !== chatStatusOwner(previous)) registry.bind(next, registry.route());
      }),
    [registry, store],
  );
  const value = useMemo(() => ({ registry, epoch, store }), [registry, epoch, store]);
  return <Context value={value}>{children}</Context>;
}

export function useChatStatus(): ChatStatusContext {
  const context = useContext(Context);
  if (context === null) throw new Error('chat_status_provider_missing');
  return context;
}
