import { useEffect } from 'react';
import { isHealthy } from '../../features/control-plane/connection/model/how-connected';
import { useBeat } from '../page-work/use-beat';
import { useOrvoStore } from '../shell/app-core';
import type { HomeState } from './home-state';

const ASKED_EVERY_MS = 5000;

/**
 * While the page is looked at, its model is the one that the computer keeps for the workspace, and the session in which the first
 * message will stand is made ahead.
 */
export function useHomeModel({ workspace, selection }: HomeState, isVisible: boolean): void {
  const refresh = useOrvoStore((state) => state.refreshHomeModel);
  const prepare = useOrvoStore((state) => state.prepareConversation);
  const isAsking = useOrvoStore(isHealthy) && isVisible;
  const isIdle = useOrvoStore((state) => state.connectionState === 'connected' && state.pendingFirstMessage === null);
  useEffect(() => {
    if (isAsking) void refresh();
  }, [isAsking, workspace, refresh]);
  useBeat(refresh, isAsking && ASKED_EVERY_MS);

  const { model = null, thinkingLevel = null } = selection ?? {};
  const [providerId, modelId] = [model?.providerId, model?.modelId];
  useEffect(() => {
    if (isVisible && isIdle && providerId !== undefined && modelId !== undefined)
      void prepare(workspace, { model: { providerId, modelId }, thinkingLevel });
  }, [isVisible, isIdle, workspace, providerId, modelId, thinkingLevel, prepare]);
}
