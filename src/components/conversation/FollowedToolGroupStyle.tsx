import { useEffect, type ReactNode } from 'react';
import { isHealthy } from '../../features/control-plane/connection/model/how-connected';
import { ToolGroupStyleInForce } from '../conversation-rows/tools/use-tool-group-style';
import { useOrvoStore } from '../shell/app-core';

/** Sums up the tool work in it as the computer's user likes it. */
export function FollowedToolGroupStyle({ children }: { readonly children: ReactNode }) {
  const style = useOrvoStore((state) => state.toolGroupStyle);
  const follow = useOrvoStore((state) => state.refreshGroupStyle);
  const isInStep = useOrvoStore(isHealthy);
  useEffect(() => {
    // Without an answer the last known one stays.
    if (isInStep) follow().catch(() => undefined);
  }, [follow, isInStep]);
  return <ToolGroupStyleInForce value={style}>{children}</ToolGroupStyleInForce>;
}
