import { useLayoutEffect, useMemo, useSyncExternalStore } from 'react';
import type { ChatStatusEntry, ChatStatusHost } from './chat-status-registry';
import { useChatStatus } from './ChatStatusProvider';
import { useChatStatusLease } from './use-chat-status-notice';

/** The notice that this window shows: the root's, or a modal's while it is the topmost one. */
export function useChatStatusHost(modal: boolean, active: boolean, depth = 0) {
  const { registry, epoch } = useChatStatus();
  const lease = useChatStatusLease({ surface: 'modal-host', active, depth });
  useLayoutEffect(() => {
    if (modal && active) registry.modalHost(lease);
  }, [registry, lease, modal, active]);
  const host = useMemo((): ChatStatusHost => (modal ? { epoch, lease } : { epoch }), [epoch, lease, modal]);
  const item = useSyncExternalStore(registry.subscribe, () => (active ? registry.select(host) : null));
  return { item, invoke: (entry: ChatStatusEntry, index: number) => registry.invoke(host, entry, index) };
}
