import { useLayoutEffect, useMemo, useRef } from 'react';
import type { ChatStatusLease, ChatStatusNotice, ChatStatusSurface } from './chat-status-registry';
import { useChatStatus } from './ChatStatusProvider';

/** A lease of this component: new with every epoch, given back when it unmounts. */
export function useChatStatusLease({ surface, sessionId, active, depth }: ChatStatusSurface): ChatStatusLease {
  const { registry, epoch } = useChatStatus();
  const lease = useMemo(() => ({ surface, sessionId, active, depth, epoch }), [surface, sessionId, active, depth, epoch]);
  useLayoutEffect(() => {
    registry.activate(lease);
    return () => {
      registry.retire(lease);
    };
  }, [registry, lease]);
  return lease;
}

export interface ChatStatusPublisher {
  publish(notice: ChatStatusNotice): boolean;
  clear(): boolean;
  /** Whether account, computer and page are still those of the last drawing: otherwise drop what a wait has answered. */
  isCurrent(): boolean;
}

/** Publishes a surface's passing state. A fresh but equal notice on every drawing costs nothing. */
export function useChatStatusNotice(notice: ChatStatusNotice | null, surface: ChatStatusSurface): ChatStatusPublisher {
  const { registry } = useChatStatus();
  const lease = useChatStatusLease(surface);
  const declared = useRef<ChatStatusNotice | null>(null);
  useLayoutEffect(() => {
    // A surface that declares nothing leaves alone what it published by hand.
    if (notice !== null || declared.current !== null) registry.publish(lease, notice);
    declared.current = notice;
  }, [registry, lease, notice]);
  return useMemo(
    () => ({
      publish: (next) => registry.publish(lease, next),
      clear: () => registry.publish(lease, null),
      isCurrent: () => registry.isCurrent(lease),
    }),
    [registry, lease],
  );
}
