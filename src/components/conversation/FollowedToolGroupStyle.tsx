import { useEffect, type ReactNode } from 'react';
import { isHealthy } from '../../features/control-plane/connection/model/healthy-road';
import { ToolGroupStyleInForce } from '../conversation-rows/tools/use-tool-group-style';
import { useApp } from '../shell/app-core';

/** Sums up the tool work in it as the computer's user likes it. */
export function FollowedToolGroupStyle({ children }: { readonly children: ReactNode }) {
  const style = useApp((state) => state.toolGroupStyle);
  const follow = useApp((state) => state.followToolGroupStyle);
  const isInStep = useApp(isHealthy);
  useEffect(() => {
    // Without an answer the last known one stays.
    if (isInStep) follow().catch(() => undefined);
  }, [follow, isInStep]);
  return <ToolGroupStyleInForce value={style}>{children}</ToolGroupStyleInForce>;
}
